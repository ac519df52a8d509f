/** The icon and the colour of an order state in lists, unless the settings define others. */
export interface StateIcon {
  icon: string;
  color?: string;
  /** The priority among several search hits. */
  searchPrio?: number;
}
type Icons = Partial<Record<string, StateIcon>>;

const GREEN = 'mox-green';
const RED = 'mox-red';

const question: StateIcon = { icon: 'mox_icons_questionmark' };
const plus: StateIcon = { icon: 'mox_icons_plus' };
const work: StateIcon = { icon: 'mox_icons_workstart' };
const done: StateIcon = { icon: 'mox_icons_ok', color: GREEN };
const refused: StateIcon = { icon: 'mox_icons_ok_negativ', color: RED };

export const processOrderState: Icons = { 0: question, 1020: plus, 1100: { icon: 'mox_icons_ok' } };

export const transactionOrderState: Icons = {
  0: plus,
  1005: plus,
  1008: plus,
  1010: plus,
  1040: { icon: 'mox_icons_approach' },
  1050: { icon: 'mox_icons_arrival' },
  1060: work,
  1070: work,
  1080: { icon: 'mox_icons_workend' },
  1090: { ...work, color: GREEN },
  1095: { icon: 'mox_icons_minus' },
  1100: done,
  1110: { icon: 'mox_icons_ok_problems', color: GREEN },
  1200: refused,
  PSR: { icon: 'mox_icons_exclamationmark' },
};

export const jobOrderState: Icons = {
  0: { ...question, searchPrio: 1 },
  1005: { ...question, searchPrio: 5 },
  1008: { ...question, searchPrio: 6 },
  1040: { ...question, searchPrio: 7 },
  1050: { ...question, searchPrio: 8 },
  1060: { ...question, searchPrio: 9 },
  1090: { ...done, searchPrio: 2 },
  1091: { ...refused, searchPrio: 3 },
  1100: { ...done, searchPrio: 4 },
};

export const unitOrderState: Icons = {
  0: question,
  1040: question,
  1050: question,
  1060: question,
  1090: done,
  1091: { ...refused, color: GREEN },
  1092: refused,
  1100: done,
};

export const pickupOrderState: Icons = {
  0: question,
  1005: question,
  1010: done,
  1095: { icon: 'mox_icons_cancel', color: RED },
};

const pallet: StateIcon = { icon: 'mox_icons_europallet' };
const cage: StateIcon = { icon: 'mox_icons_pallet_cage' };

export const packingId: Icons = { EP: pallet, FP: pallet, H1: pallet, GIBO: cage, GP: cage };
