import { mergeSettings, type SettingsTree } from './merge';

/** Checkpoints that every module lists together, in this order. */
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

/** The stops of a tour. */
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

/** What one checkpoint has instead: members of objects replace one by one, lists and plain values whole. */
export type Differences<T> = T extends readonly unknown[]
  ? T
  : T extends object
    ? { [Key in keyof T]?: Differences<T[Key]> }
    : T;

/** One block of settings for each checkpoint, in the order of the names. */
export function perCheckpoint<Name extends Checkpoint, Block>(
  names: readonly Name[],
  block: (checkpoint: Name) => Block,
  differences: { [Key in Name]?: Differences<Block> } = {},
): Record<Name, Block> {
  const blocks: SettingsTree = {};
  for (const name of names) blocks[name] = block(name);
  return mergeSettings(blocks, differences) as Record<Name, Block>;
}
