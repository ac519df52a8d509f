import { EditState } from '../utils/appConstants';

/**
 * Whether the catalogue demands an entry, such as a remark or a photo: an edit state, or an object that contains it.
 */
export type Demand = EditState | { acquire?: EditState };

/** Returns "acquired" if the entry is present. Otherwise, returns whether the catalogue demands it. */
export function editStateOf(present: boolean, demand: Demand | undefined): EditState {
  if (present) return EditState.ACQUIRED;
  return (typeof demand === 'object' ? demand?.acquire : demand) || EditState.NO;
}

export type EditStateCounter = Record<EditState | 'sum', number>;

export function countEditStates(states: EditState[]): EditStateCounter {
  const counter = { sum: 0, no: 0, optional: 0, call: 0, mandatory: 0, acquired: 0 };
  for (const state of states) {
    counter[state] = (counter[state] ?? 0) + 1;
    counter.sum++;
  }
  return counter;
}

export function evaluateEditStateCounter(counter: EditStateCounter): EditState {
  if (counter.mandatory > 0) return EditState.MANDATORY;
  if (counter.no === counter.sum) return EditState.NO;
  return counter.call > 0 ? EditState.CALL : EditState.OPTIONAL;
}
