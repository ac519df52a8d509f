/*
 * Describes what the app shows after it has started: no startup info, then the main page. Its menu
 * mixes entries that route to other pages of the app with entries that open addresses from the
 * deployment settings.
 */
import { openAddress, routeTo } from './builders/clicks';
import { footer } from './builders/footer';
import { entry, menu } from './builders/menu';
import { vehicleCheckEntry } from './builders/vehicleCheckMenu';
import { deployment } from './deployment';

/**
 * `nextStepAfterStartUp` is an expression in a text and names the module 'mainpage', the same name
 * as the key of the menu below. The two entries that open outside addresses also set `entryStyle`,
 * whose value carries its own quotes because it is an expression too.
 */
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
