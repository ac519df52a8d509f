import { openAddress, routeTo } from './builders/clicks';
import { backEntry, footer } from './builders/footer';
import { entry, menu } from './builders/menu';
import { deployment } from './deployment';

export const infoMenu = () => ({
  infoMenu: menu(
    "'infoMenu.title'",
    [
      entry({ caption: "'menu.appinfo'", icon: "'mox_icons_app_info'", ...routeTo('appinfo') }),
      entry({ caption: "'menu.geoLocation'", icon: "'mox_icons_gpsinfo'", ...routeTo('geoinfo') }),
      entry({ caption: "'menu.licenseInfo'", icon: "'mox_icons_info_circle'", ...routeTo('licenseInfo') }),
      entry({
        caption: "'menu.privacyPolicy'",
        icon: "'mox_icons_info_circle'",
        ...routeTo('privacyPolicy'),
      }),
      entry({
        caption: "'menu.vehicleCheck'",
        icon: "'mox_icons_info_circle'",
        ...openAddress(deployment.productSite),
      }),
    ],
    footer(backEntry()),
  ),
});
