import type { DamageStatus } from '../check/damage';

/** A result of `nextDamage`: the damage returns to the reported state. */
export const BACK = 'back';
export const REMOVE = 'remove';

/**
 * Creates the move back to the reported state. With a parameter, the move is only possible if this state was reported.
 */
const back = (reported?: DamageStatus) => ({ reported });

/**
 * A possible change of a damage: to another state if the check allows it, back to the reported state, or its removal.
 */
type Move = DamageStatus | ReturnType<typeof back> | typeof REMOVE;

/**
 * The changes that a tap can make to a damage in the state `from`. The first possible one is made. `isRestored` and
 * `isCycling` are further conditions. A missing condition is always met.
 */
export interface Transition {
  from: DamageStatus | '';
  /** Whether the damage comes from an earlier check. */
  isRestored?: boolean;
  /** Whether the check moves damages through their states (`toggleDamageStatus`). */
  isCycling?: boolean;
  moves: Move[];
}

/** The effects of a tap on an item. */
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

/** The effects of a tap on a damaged position. */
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
  /** The state in the damage report. */
  reported?: string;
}

/** Returns the next state of a damage, or undefined if the state does not change. */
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
