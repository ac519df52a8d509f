import type { DamageStatus } from '../check/damage';

/** The damage becomes again what the report said of it. */
export const BACK = 'back';
export const REMOVE = 'remove';

/** With a status, only when the report said that. */
const back = (reported?: DamageStatus) => ({ reported });

/** A damage status is a move when the check allows it. */
type Move = DamageStatus | ReturnType<typeof back> | typeof REMOVE;

/** The moves are tried in their order. Conditions that are not named hold in every case. */
export interface Transition {
  from: DamageStatus | '';
  /** The damage comes from an earlier check. */
  isRestored?: boolean;
  /** The check tells what became of damages. */
  isCycling?: boolean;
  moves: Move[];
}

/** What a tap makes of a damaged item. */
export const itemTransitions: Transition[] = [
  { from: '', moves: ['ADDED'] },
  {
    from: 'ADDED',
    isRestored: true,
    moves: ['ADDED_AND_REPAIRED', 'REPAIRED', back('REPAIRED'), 'CLOSED', back()],
  },
  { from: 'ADDED', moves: ['ADDED_AND_REPAIRED', REMOVE] },
  { from: 'ADDED_AND_REPAIRED', moves: ['REPAIRED', back('REPAIRED'), 'CLOSED', back()] },
  {
    from: 'REPAIRED',
    isRestored: true,
    moves: ['CLOSED', back('CLOSED'), 'ADDED', 'ADDED_AND_REPAIRED', back()],
  },
  { from: 'CLOSED', isRestored: true, moves: ['ADDED', back('ADDED'), 'REPAIRED', back()] },
];

/** What a tap makes of a damaged position. */
export const positionTransitions: Transition[] = [
  {
    from: 'ADDED',
    isRestored: true,
    isCycling: true,
    moves: ['ADDED_AND_REPAIRED', back('ADDED_AND_REPAIRED'), 'REPAIRED', back('REPAIRED'), 'CLOSED', back()],
  },
  { from: 'ADDED', isCycling: true, moves: ['ADDED_AND_REPAIRED', REMOVE] },
  { from: 'ADDED', moves: [REMOVE] },
  {
    from: 'ADDED_AND_REPAIRED',
    isRestored: true,
    isCycling: true,
    moves: ['REPAIRED', back('REPAIRED'), 'CLOSED', back('CLOSED'), 'ADDED', back()],
  },
  { from: 'ADDED_AND_REPAIRED', moves: [REMOVE] },
  {
    from: 'REPAIRED',
    isRestored: true,
    moves: ['CLOSED', back('CLOSED'), 'ADDED', back('ADDED'), 'ADDED_AND_REPAIRED', back()],
  },
  {
    from: 'CLOSED',
    isRestored: true,
    moves: [
      'ADDED',
      back('ADDED'),
      'ADDED_AND_REPAIRED',
      back('ADDED_AND_REPAIRED'),
      'REPAIRED',
      back('REPAIRED'),
      REMOVE,
    ],
  },
];

export interface Damage {
  status: string;
  isRestored: boolean;
  isCycling: boolean;
  /** What the report said of it. */
  reported?: string;
}

/** What follows for a damage; nothing when it stays as it is. */
export function nextDamage(
  transitions: readonly Transition[],
  damage: Damage,
  allowed: readonly string[],
): DamageStatus | typeof BACK | typeof REMOVE | undefined {
  const transition = transitions.find(
    ({ from, isRestored = damage.isRestored, isCycling = damage.isCycling }) =>
      from === damage.status && isRestored === damage.isRestored && isCycling === damage.isCycling,
  );
  for (const move of transition?.moves ?? []) {
    if (typeof move !== 'string') {
      if (!move.reported || move.reported === damage.reported) return BACK;
    } else if (move === REMOVE || allowed.includes(move)) return move;
  }
  return undefined;
}
