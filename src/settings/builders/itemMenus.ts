import { stepTo } from './clicks';
import { backButton, disabledButton } from './footer';
import { entry, type MenuEntry, menu } from './menu';

const STATUS = '$root.groupage.activeData().currentStatus';

/** An icon that is green if the order state is higher than `WORKING`, otherwise red. */
export const orderStateIcon = `{'mox_icons_missing_jobinfo': true, 'mox-green': ${STATUS}.orderState>1060, 'mox-red':${STATUS}.orderState<=1060}`;

type Asked = 'Packing' | 'Remark' | 'Image';

/**
 * Returns an expression for an icon: none if the status does not ask for the entry, green if the entry was made, and
 * red if it is mandatory and missing.
 */
export const editStateIcon = (asked: Asked) =>
  `{'mox_icons_missing_jobinfo': ${STATUS}.editState${asked}!='no', 'mox-green': ${STATUS}.editState${asked}=='acquired', 'mox-red': ${STATUS}.editState${asked}=='mandatory'}`;

/** Returns an expression: whether the status of the active item asks for this entry. */
export const isAsked = (asked: Asked) => `${STATUS}.editState${asked}!=='no'`;

export const itemEntry = (caption: string, result: string, fields: Partial<MenuEntry>) =>
  entry({ caption: `'${caption}'`, ...stepTo(result, {}), ...fields });

export const jobStatusEntry = () =>
  itemEntry('jobEditMenu.statusMenu', 'jobStatusMenu', { icon: orderStateIcon });

export const unitEntries = () => [
  itemEntry('unitEditMenu.statusMenu', 'unitStatusMenu', { icon: orderStateIcon }),
  itemEntry('unitEditMenu.remark', 'setUnitRemark', {
    icon: editStateIcon('Remark'),
    enable: isAsked('Remark'),
  }),
  itemEntry('unitEditMenu.images', 'setUnitImages', {
    icon: editStateIcon('Image'),
    enable: isAsked('Image'),
  }),
];

export const jobMenu = (entries: MenuEntry[] = []) => ({
  ...menu("'jobEditMenu.title'", entries),
  footerBtn1: backButton(),
  footerBtn3: disabledButton(),
});

export const unitMenu = (entries: MenuEntry[] = []) => menu("'unitEditMenu.title'", entries);

/**
 * The menus for one consignment, all consignments, one package and all packages. Configurations add the entries of the
 * menus that offer a status.
 */
export const itemMenus = (ofJob = [jobStatusEntry()], ofUnit = unitEntries()) => ({
  jobMenus: { jobMenu: jobMenu(ofJob), jobStatusMenu: jobMenu(), jobStatusProblems: jobMenu() },
  jobAllMenus: { jobAllStatusMenu: jobMenu(), jobAllStatusProblems: jobMenu() },
  unitMenus: { unitMenu: unitMenu(ofUnit), unitStatusMenu: unitMenu(), unitStatusProblems: unitMenu() },
  unitAllMenus: { unitAllStatusMenu: unitMenu(), unitAllStatusProblems: unitMenu() },
});
