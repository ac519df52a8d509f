import { cargoPacking, homeDelivery, perCheckpoint } from './builders/checkpoints';

/**
 * The communication objects that store an item, and from which it is removed: "HubComObj", "DeviceComObj",
 * "RerouteComObj" or an expression.
 */
const addressees = () => ({ level: ['job'], storageComObj: '', removalComObj: '' });

export const tracking = () => ({
  enable: false,
  hubComObjForOrigin: false,
  ...perCheckpoint(
    [
      'NEUTRAL',
      'GROUPAGE_SERVICE_PICKUP',
      'GROUPAGE_SERVICE_DELIVERY',
      'CARGO_PRECARRIER_LOAD',
      'CARGO_PRECARRIER_UNLOAD',
      'CARGO_CARRIER_UNLOAD',
      'CARGO_CARRIER_LOAD',
      'GROUPAGE_SERVICE_PICKUP_EMPTIES',
      'GROUPAGE_SERVICE_DELIVERY_EMPTIES',
      'GROUPAGE_SERVICE_LOAD',
      'GROUPAGE_SERVICE_UNLOAD',
      'CARGO_CARRIER_UNLOAD_HUB',
      'CARGO_CARRIER_LOAD_HUB',
      ...homeDelivery,
      'CROSS_DOCKING_HUB',
      'INVENTORY_HUB',
      ...cargoPacking,
      'SERVICE',
    ],
    () => ({ movement: addressees(), nonMovement: addressees() }),
  ),
});
