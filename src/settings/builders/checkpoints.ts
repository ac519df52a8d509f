import { mergeSettings, type SettingsTree } from './merge';

/** The checkpoints of home deliveries. Every module that has them lists all of them, in this order. */
export const homeDelivery = [
  'GROUPAGE_SERVICE_HD_LOAD',
  'GROUPAGE_SERVICE_HD_DELIVERY',
  'GROUPAGE_SERVICE_HD_PICKUP',
  'GROUPAGE_SERVICE_HD_PICKUP_RETURNS',
  'GROUPAGE_SERVICE_HD_UNLOAD',
  'GROUPAGE_SERVICE_HD_UNLOAD_RETURNS',
] as const;

export const cargoPacking = [
  'CARGO_PACKING',
  'CARGO_PACKING_HUB',
  'CARGO_UNPACKING_HUB',
  'CARGO_REGISTRATION',
] as const;

/** The checkpoints that a stop of a tour can have. */
export const tourStops = [
  'GROUPAGE_SERVICE_DELIVERY',
  'GROUPAGE_SERVICE_PICKUP',
  'CARGO_PRECARRIER_LOAD',
  'CARGO_PRECARRIER_UNLOAD',
  'CARGO_CARRIER_LOAD',
  'CARGO_CARRIER_UNLOAD',
  'GROUPAGE_SERVICE_LOAD',
  'GROUPAGE_SERVICE_UNLOAD',
  'GROUPAGE_SERVICE_PICKUP_EMPTIES',
  'GROUPAGE_SERVICE_DELIVERY_EMPTIES',
  ...homeDelivery,
] as const;

export const allCheckpoints = [
  ...tourStops,
  'SERVICE',
  'INVENTORY_HUB',
  'DOCUMENTATION',
  'NEUTRAL',
  'CARGO_CARRIER_LOAD_HUB',
  'CARGO_CARRIER_UNLOAD_HUB',
  'CROSS_DOCKING_HUB',
  ...cargoPacking,
] as const;

export type Checkpoint = (typeof allCheckpoints)[number];

export function allBut<Name extends Checkpoint>(...names: Name[]): Exclude<Checkpoint, Name>[] {
  return allCheckpoints.filter(
    (checkpoint): checkpoint is Exclude<Checkpoint, Name> => !(names as Checkpoint[]).includes(checkpoint),
  );
}

export const tourStopsAndService = [...tourStops, 'SERVICE'] as const;

/** The checkpoints of depots and hubs. */
export const depotCheckpoints = [
  'GROUPAGE_SERVICE_LOAD',
  'GROUPAGE_SERVICE_UNLOAD',
  'GROUPAGE_SERVICE_DELIVERY_EMPTIES',
  ...homeDelivery,
  'CARGO_CARRIER_LOAD_HUB',
  'CARGO_CARRIER_UNLOAD_HUB',
  'CROSS_DOCKING_HUB',
  'INVENTORY_HUB',
  ...cargoPacking,
] as const;

/**
 * Values that differ for one checkpoint. Members of objects are replaced one by one, lists and plain values as a whole.
 */
export type Differences<T> = T extends readonly unknown[]
  ? T
  : T extends object
    ? { [Key in keyof T]?: Differences<T[Key]> }
    : T;

/** Returns the same block of settings for all these checkpoints, except for the differences of some. */
export function perCheckpoint<Name extends Checkpoint, Block>(
  names: readonly Name[],
  makeBlock: () => Block,
  differences: { [Key in Name]?: Differences<NoInfer<Block>> } = {},
): Record<Name, Block> {
  const block = makeBlock();
  const blocks: SettingsTree = {};
  for (const name of names) blocks[name] = block;
  return mergeSettings(blocks, differences) as Record<Name, Block>;
}
