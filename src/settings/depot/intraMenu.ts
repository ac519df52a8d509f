/*
 * Builds a menu whose entries route to other views, with a footer in which only the first button
 * has an icon and an action.
 */
import { type Click, routeTo } from '../builders/clicks';
import { entry, menu } from '../builders/menu';

/**
 * An empty `icon` stays empty instead of becoming `'mox_icons_'`, which `searchImage` relies on;
 * `menu` becomes `'mox_icons_menu'`. The properties of `click` are spread last and win.
 */
const open = (caption: string, icon: string, click: Click) =>
  entry({ caption: `'menu.${caption}'`, icon: icon && `'mox_icons_${icon}'`, ...click });

const blankButton = () => ({ enable: 'true', icon: '', click: '' });

/** The menu for work within a depot. */
export const intraMenu = () => ({
  startTerminalEmulation: false,
  intraMenu: {
    ...menu("'intraMenu.title'", [
      open('startTerminalEmu', 'menu', routeTo('terminalEmulation', { configName: 'default' })),
      open('searchImage', '', routeTo('searchImage')),
      open('packageDoc', 'damage_documentation', routeTo('packageDoc')),
      open('bulkinessDoc', 'oversized_goods', routeTo('bulkinessDoc')),
      open('loadingDoc', 'loadingspace_docu', routeTo('loadingAreaDoc')),
    ]),
    footerBtn1: { enable: 'true', icon: "'mox_icons_back'", click: 'prev' },
    footerBtn2: blankButton(),
    footerBtn3: blankButton(),
    footerBtn4: blankButton(),
  },
});
