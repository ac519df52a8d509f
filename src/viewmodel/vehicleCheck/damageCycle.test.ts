import { expect, test } from 'vitest';
import { worstDamage } from '../check/damage';
import { itemTransitions, nextDamage, positionTransitions } from './damageCycle';

const DEFAULT = ['ADDED', 'REPAIRED', 'CLOSED'];
const ALL = [...DEFAULT, 'ADDED_AND_REPAIRED'];

/**
 * Taps a damage again and again. Returns its state after each tap, until the damage is removed, stays unchanged or
 * repeats a state.
 */
function walk(kind: 'item' | 'position', from: string, allowed: string[], reported = '', isCycling = true) {
  const transitions = kind === 'item' ? itemTransitions : positionTransitions;
  const seen = [from];
  for (;;) {
    const damage = { status: seen[seen.length - 1], isRestored: !!reported, isCycling, reported };
    const next = nextDamage(transitions, damage, allowed);
    const status = next === 'back' ? reported : next;
    if (!status || status === 'remove') return [...seen, status ?? 'stays'].join(' ');
    if (seen.includes(status)) return [...seen, `(${status})`].join(' ');
    seen.push(status);
  }
}

test.each([
  // New damages of items.
  [walk('item', 'ADDED', DEFAULT), 'ADDED remove'],
  [walk('item', 'ADDED', ALL), 'ADDED ADDED_AND_REPAIRED REPAIRED stays'],
  // Damages of earlier checks can return to the reported state, even if the check does not allow this state.
  [walk('item', 'REPAIRED', DEFAULT, 'REPAIRED'), 'REPAIRED CLOSED ADDED (REPAIRED)'],
  [walk('item', 'ADDED', ['ADDED'], 'REPAIRED'), 'ADDED REPAIRED (ADDED)'],
  [walk('item', 'CLOSED', ALL, 'CLOSED'), 'CLOSED ADDED ADDED_AND_REPAIRED REPAIRED (CLOSED)'],
  // A position goes through several states only if the settings want it (`toggleDamageStatus`).
  [walk('position', 'ADDED', ALL, '', false), 'ADDED remove'],
  [walk('position', 'ADDED', ALL), 'ADDED ADDED_AND_REPAIRED remove'],
  [walk('position', 'ADDED', DEFAULT, 'ADDED', false), 'ADDED remove'],
  [walk('position', 'ADDED', DEFAULT, 'ADDED'), 'ADDED REPAIRED CLOSED (ADDED)'],
  [walk('position', 'CLOSED', [], 'CLOSED'), 'CLOSED remove'],
])('taps move a damage through its states: %s', (walked, expected) => expect(walked).toBe(expected));

test('the worst of several damages is shown', () => {
  expect(worstDamage(['CLOSED', 'ADDED_AND_REPAIRED', 'REPAIRED'])).toBe('REPAIRED');
  expect(worstDamage(['CLOSED', '', 'ADDED'])).toBe('ADDED');
  expect(worstDamage([undefined, ''])).toBe('');
});
