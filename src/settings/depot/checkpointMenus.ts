import type { Checkpoint } from '../builders/checkpoints';
import { routeTo } from '../builders/clicks';
import { entry, type Menu, menu } from '../builders/menu';

/**
 * Returns the function that creates a menu with two entries: one loads the data of a checkpoint, the other processes
 * them.
 *
 * @param texts the group of texts that contains the title
 * @param process a part of the name of the second entry's text, such as "loading" in "menu.loadingProcess"
 * @param preload the group of texts that contains the first entry's text
 */
const checkpointMenu =
  <Name extends string>(
    name: Name,
    texts: string,
    checkpoint: Checkpoint,
    process: string,
    icon: string,
    preload = texts,
  ) =>
  () =>
    ({
      [name]: menu(`'${texts}.title'`, [
        entry({
          caption: `'${preload}.preload'`,
          icon: "'mox_icons_tourstart'",
          enable: '',
          ...routeTo('checkpointPreload', { checkpoint, processInternal: 'processingProcess' }),
        }),
        entry({
          caption: `'menu.${process}Process'`,
          icon,
          enable: '',
          ...routeTo('processingProcess', { checkpoint }),
        }),
      ]),
    }) as Record<Name, Menu>;

const LOAD = "'mox_icons_tour_loading'";
const UNLOAD = "'mox_icons_tour_unloading'";
const PALLETS = "'mox_icons_pallet_cage'";

/** The menus of depots and hubs. Each belongs to one checkpoint, and is a module of the settings. */
// biome-ignore format: a table
export const checkpointMenus = {
  loadingDepotMenu: checkpointMenu('loadingDepotMenu', 'loadingDepot', 'GROUPAGE_SERVICE_LOAD', 'loading', LOAD),
  unloadingDepotMenu: checkpointMenu('unloadingDepotMenu', 'unloadingDepot', 'GROUPAGE_SERVICE_UNLOAD', 'unloading', UNLOAD),
  hubArrivalMenu: checkpointMenu('hubArrivalMenu', 'hubArrival', 'CARGO_CARRIER_UNLOAD_HUB', 'hubArrival', UNLOAD),
  hubDepartureMenu: checkpointMenu('hubDepartureMenu', 'hubDeparture', 'CARGO_CARRIER_LOAD_HUB', 'hubDeparture', LOAD),
  deliveryEmptiesMenu: checkpointMenu('deliveryEmptiesMenu', 'deliveryEmpties', 'GROUPAGE_SERVICE_DELIVERY_EMPTIES', 'deliveryEmpties', PALLETS),
  loadingDepotMenuHD: checkpointMenu('loadingDepotMenuHD', 'HDLoading', 'GROUPAGE_SERVICE_HD_LOAD', 'hdLoading', UNLOAD),
  unloadingDepotMenuHD: checkpointMenu('unloadingDepotMenuHD', 'HDUnloading', 'GROUPAGE_SERVICE_HD_UNLOAD', 'hdUnloading', UNLOAD),
  unloadingReturnMenuHD: checkpointMenu('unloadingReturnMenuHD', 'HDUnloadingReturns', 'GROUPAGE_SERVICE_HD_UNLOAD_RETURNS', 'hdUnloadingReturns', UNLOAD),
  crossDockingMenu: checkpointMenu('crossDockingMenu', 'crossDocking', 'CROSS_DOCKING_HUB', 'crossDocking', PALLETS),
  inventoryMenu: checkpointMenu('inventoryMenu', 'inventory', 'INVENTORY_HUB', 'inventory', ''),
  cargoPackingMenu: checkpointMenu('cargoPackingMenu', 'cargoPacking', 'CARGO_PACKING', 'cargoPacking', UNLOAD),
  cargoPackingHubMenu: checkpointMenu('cargoPackingHubMenu', 'cargoPackingHub', 'CARGO_PACKING_HUB', 'cargoPackingHub', UNLOAD, 'cargoPacking'),
  cargoUnpackingHubMenu: checkpointMenu('cargoUnpackingHubMenu', 'cargoUnpackingHub', 'CARGO_UNPACKING_HUB', 'cargoUnpackingHub', UNLOAD),
  cargoRegistrationMenu: checkpointMenu('cargoRegistrationMenu', 'cargoRegistration', 'CARGO_REGISTRATION', 'cargoRegistration', UNLOAD),
};
