import { deployment } from './deployment';
import { openAddress, routeTo } from './forms/clicks';
import { footer } from './forms/footer';
import { entry, menu } from './forms/menu';
import { vehicleCheckEntry } from './forms/vehicleCheck';

export const startup = () => ({
  nextStepAfterStartUp: "{'module': 'mainpage'}",
  startupInfo: { showStartupInfo: false, intervalForView: 1 },
  followWorkflow: [],
  mainpage: menu(
    "'mainPage.title'",
    [
      vehicleCheckEntry(),
      entry({ caption: "'menu.settings'", icon: "'mox_icons_settings'", ...routeTo('settingsMenu') }),
      entry({ caption: "'menu.infomenu'", icon: "'mox_icons_infomenu'", ...routeTo('infoMenu') }),
      entry({
        caption: "'menu.moxNews'",
        icon: "'mox_icons_globe'",
        entryStyle: "'twoColumn'",
        ...openAddress(deployment.makerNews),
      }),
      entry({
        caption: "'menu.moxBlog'",
        icon: "'mox_icons_info_circle'",
        entryStyle: "'twoColumn'",
        ...openAddress(deployment.telematicsMagazine),
      }),
      entry({
        caption: "'contactSupport.title'",
        icon: "'mox_icons_questionmark_circle'",
        ...routeTo('contactSupport'),
      }),
    ],
    footer(),
  ),
});
