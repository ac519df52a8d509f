/*
 * Builds the settings menu, whose entries lead to the contacts, the language and the theme, with a
 * footer for going back. The first two get their navigation from `routeTo`, while the theme entry
 * spells out its `click` and its `href`.
 */
import { routeTo } from './builders/clicks';
import { backEntry, footer } from './builders/footer';
import { entry, menu } from './builders/menu';

export const settingsMenu = () => ({
  settingsMenu: menu(
    "'settingsMenu.title'",
    [
      entry({ caption: "'menu.contacts'", icon: "'mox_icons_mail'", ...routeTo('vehicleCheckContacts') }),
      entry({ caption: "'menu.language'", icon: "'mox_icons_language'", ...routeTo('language') }),
      entry({
        caption: "'menu.theme'",
        icon: "'mox_icons_adjust_screen'",
        click: '$root.routeTo',
        attr: "{href:'theme'}",
      }),
    ],
    footer(backEntry()),
  ),
});
