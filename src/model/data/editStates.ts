import { EditState } from '../utils/appConstants';

/** What the catalogue asks for: an edit state, or an entry that holds it. */
export type Demand = EditState | { acquire?: EditState };

/** What is present is acquired; what is not stays as much in demand as the catalogue says. */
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
