import { EditState } from '../utils/appConstants';

/** How far the catalogue demands something: an edit state, or an object that contains it. */
export type Demand = EditState | { acquire?: EditState };

/** Returns "acquired" if something is present, otherwise the demand of the catalogue. */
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
