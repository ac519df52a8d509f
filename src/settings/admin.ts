/*
 * Builds two administration menus and the logins that lead to them. `entries` makes the full list
 * through `item`, which adds the common parts of caption and icon, and `admin` passes the whole
 * list to one menu and a selection by position to the other. The order of the list is therefore
 * part of the logic, not just of the display.
 */
import { type Click, routeTo } from './builders/clicks';
import { entry, type MenuEntry, menu } from './builders/menu';

/**
 * Either a route with its attributes, or a bare click. `item` spreads it before the extra fields,
 * so those win if both set the same key.
 */
type Action = Click | { click: string };

/** Returns a menu entry. Icon and caption are given without the parts that all entries have in common. */
const item = (caption: string, icon: string, action: Action, fields: Partial<MenuEntry> = {}) =>
  entry({
    caption: `'menu.${caption}'`,
    icon: icon && `'mox_icons_${icon}'`,
    ...action,
    ...fields,
  });

/**
 * Wraps an expression for entries without attributes. The text may name a function, such as
 * `$root.software.exit`, or be a whole function that passes arguments.
 */
const call = (click: string): Action => ({ click });
/**
 * Entries with this style stand in neighbouring pairs in the list, so add or move them two at a
 * time.
 */
const half = { entryStyle: "'twoColumn'" };

/**
 * Add new entries at the end: `forCustomers` refers to positions, and an insertion further up
 * shifts all that follow. Parameters given as JSON text reach the attribute with their own blanks,
 * while objects get a blank after each colon and comma. An empty icon name stays an empty text
 * instead of becoming an icon without a name.
 */
const entries = () => [
  item('registerDevice', 'device_id', routeTo('registerDevice')),
  item('registerDeviceShutdown', 'device_id', routeTo('registerDeviceShutdown')),
  item('registerBranch', 'branch', routeTo('registerBranch')),
  item('verifyRegistration', '', call('function(){$parent.data.verifyRegistration()}')),
  item(
    'btDeviceSearch',
    'search_bluetooth_devices',
    routeTo('btDeviceSearch', '{"btDeviceSearchMask":"MOX Dravik premium"}'),
  ),
  item(
    'handsFreeEquipment',
    'search_bluetooth_devices',
    routeTo(
      'btDeviceSearch',
      '{"btDeviceType":"HEADSET", "btDeviceSearchMask":"", "btBlacklistMask":"MOX Dravik premium"}',
    ),
  ),
  item(
    'btCarboxSearch',
    'search_bluetooth_devices',
    routeTo('btDeviceSearch', '{"btDeviceType":"CARBOX", "btDeviceSearchMask":"MOX B"}'),
  ),
  item(
    'btGenericSearch',
    'search_bluetooth_devices',
    routeTo('btDeviceSearch', '{"btDeviceType":"GENERIC"}'),
  ),
  item('btRemoveAllBonds', 'periphery', routeTo('btRemoveAllBonds')),
  item('toggleTrainingMode', 'trainingmode', call('$root.software.toggleTrainingMode')),
  item('scannerTest', 'barcode', routeTo('scantest'), half),
  item('imagerTest', 'take_photo', routeTo('imagerTest'), half),
  item('hardwareTest', 'ok_circle', routeTo('hardwareCheck'), half),
  item('speechControlTest', '', routeTo('speechControlTest'), half),
  item('terminate', '', call('$root.software.terminate'), half),
  item('exit', '', call('$root.software.exit'), half),
  item('configUpdate', '', routeTo('settingsUpdate')),
  item('switchServer', 'unload_data', routeTo('switchServer')),
  item('settingsScan', 'settings', routeTo('settingsScan')),
  item('translationsUpdate', '', call('function() {$root.software.reloadTranslations(); return true;}')),
  item('applicationUpdate', '', call('$root.software.startQoreApplicationUpdate')),
  item('mobileAgentUpdate', '', call('$root.software.startMobileAgentUpdate')),
  item('deviceUnlock', '', routeTo('lockDisplay', { unlock: true })),
  item('dataUnlock', '', call('$root.dataUnlock')),
  item('deleteGroupageData', '', call('$root.groupage.deleteData')),
  item('copyApplicationDB', '', call('$root.software.copyApplicationDB'), half),
  item('deleteApplicationDB', '', call('$root.software.deleteDatabase'), half),
  item('queryApplicationDB', '', routeTo('dbQuery')),
  item('copyReportDB', '', call('$root.software.copyReportDB')),
  item('startNetworkUtility', '', call('$root.software.launchNetworkUtility')),
  item(
    'startCopyNavigationMap',
    '',
    call("function(){$parent.software.launchApplication('de.moxgmbh.tarvo')}"),
  ),
  item('developerMenu', '', call("function(){$root.step('developerMenu')};"), {
    visible: "$root.adminUser() === 'dev'",
  }),
  item('wifiOn', '', call('$root.network.turnWifiOn'), half),
  item('wifiOff', '', call('$root.network.turnWifiOff'), half),
  item('transponderMenu', '', routeTo('transponderMenu')),
  item('driverLicenseCheck', '', routeTo('driverLicenseCheck')),
  item('temperatureInfo', 'temperature', routeTo('temperatureMonitoring')),
  item('tachoArchiveInstructionList', 'inspections', routeTo('tachoArchiveInstructionList'), {
    enable: "$root.getSettings('tachoArchiveLog.enabled') !== false && $root.registration.driverId() !== ''",
  }),
  item(
    'cargoCapacityManagement',
    'loadingspace_docu',
    routeTo('cargoCapacityManagement', {
      checkpoint: '',
      providerId: 'Didur01',
      deviceDescription: 'Didur01',
    }),
  ),
];

/** The positions of the entries that customers also get, counted from 1. */
const forCustomers = [1, 4, 5, 6, 12, 19, 30, 31, 35, 36, 37];

/**
 * The `menu` of each login is the key of a menu in the same object, so renaming `adminMox` or
 * `customerAdmin` means changing the logins too.
 */
export function admin() {
  // Built once, so both menus receive the same entry objects. Positions count from 1, hence the
  // subtraction below: place 12 reads index 11, the entry `imagerTest`. A place beyond the end of
  // the list would put `undefined` into the customer menu.
  const all = entries();
  return {
    adminMox: menu("'admin.title'", all),
    customerAdmin: menu(
      "'admin.title'",
      forCustomers.map((place) => all[place - 1]),
    ),
    /** The logins, with the menu that each of them gets. A configuration sets other passwords. */
    login: {
      admin: { user: '906', password: '839', menu: 'adminMox' },
      adminCustomer: { user: '714', password: '265', menu: 'customerAdmin' },
      dev: { user: 'dev', password: 'wuq', menu: 'adminMox' },
    },
  };
}
