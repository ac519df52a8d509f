/*
 * Builds the settings of a menu whose entries open other screens or run a command of the device.
 * Most entries spread the result of `routeTo`, which supplies `click` and `attr` together; the
 * flashlight entry brings its own `click` text instead. Captions, icons and styles are texts of
 * expressions, so a fixed value needs its own single quotes inside the string, whereas `enable`
 * holds a bare call.
 */
import { routeTo } from './builders/clicks';
import { backEntry, footer } from './builders/footer';
import { entry, menu } from './builders/menu';

/**
 * Each call builds a new object. Parameters travel inside `attr`: `routeTo('activity', { view:
 * true })` gives `{href: 'activity', 'data-mox-params': '{"view": true}'}`. Entries in the
 * `'twoColumn'` style stand next to each other in pairs, so keep partners together when moving
 * them.
 */
export const actionsMenu = () => ({
  enable: true,
  actionsMenu: menu(
    "'actionsMenu.title'",
    [
      entry({ caption: "'menu.messenger'", icon: "'mox_icons_drivermail'", ...routeTo('messengerList') }),
      entry({
        caption: "'menu.message.speak'",
        icon: "'mox_icons_drivermail'",
        enable: '$root.messenger.allowCreateNewMessage()',
        entryStyle: "'twoColumn'",
        ...routeTo('directMessage', { subject: 'directMessage.speak', messageText: '', view: false }),
      }),
      entry({
        caption: "'menu.message.breakdown'",
        icon: "'mox_icons_drivermail'",
        enable: '$root.messenger.allowCreateNewMessage()',
        entryStyle: "'twoColumn'",
        ...routeTo('directMessage', {
          subject: 'directMessage.breakdown',
          messageText: 'directMessage.breakdownText',
          view: true,
        }),
      }),
      entry({ caption: "'activity.activity'", ...routeTo('activity', { view: true }) }),
      entry({
        caption: "'activity.TOP'",
        entryStyle: "'twoColumn'",
        ...routeTo('activity', { value: 'TOP', remark: '', view: false }),
      }),
      entry({
        caption: "'activity.TCL'",
        entryStyle: "'twoColumn'",
        ...routeTo('activity', { value: 'TCL', view: true }),
      }),
      entry({
        caption: "'menu.driveTimeInfo'",
        icon: "'mox_icons_drivetime_info'",
        ...routeTo('driveTimeInfo'),
      }),
      entry({
        caption: "'menu.toggleFlashlight'",
        icon: "'mox_icons_torch'",
        click: 'function(){$root.device.toggleFlashlight()}',
      }),
      entry({ caption: "'menu.startNavi'", icon: "'mox_icons_navigation'", ...routeTo('startNavi') }),
      entry({ caption: "'menu.startRefuel'", icon: "'mox_icons_fueling'", ...routeTo('startRefuel') }),
      entry({ caption: "'menu.settings'", icon: "'mox_icons_settings'", ...routeTo('settingsMenu') }),
    ],
    footer(backEntry()),
  ),
});
