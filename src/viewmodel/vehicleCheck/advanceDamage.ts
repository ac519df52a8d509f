import { moment } from '../../core/date';
import type { CheckStatus } from '../../model/data/checkStatus';
import { damageOf, isRestored, showWorstDamage } from '../check/checkMarks';
import { type CheckPlace, entryAt, metaOf } from '../check/checkTree';
import type { DamageStatus } from '../check/damage';
import { BACK, nextDamage, REMOVE, type Transition } from './damageCycle';

interface Rules {
  transitions: readonly Transition[];
  /** The damage states that the check allows. */
  allowed: readonly string[];
  isCycling: boolean;
}

/**
 * Moves a damage to its next state, in the status and on the page.
 *
 * @returns the new state; an empty text if the state has not changed or is the reported one again; false if the damage
 *   was removed
 */
export function advanceDamage(
  place: CheckPlace,
  status: CheckStatus,
  { transitions, allowed, isCycling }: Rules,
): DamageStatus | '' | false {
  const damage = damageOf(status);
  const { damageStatus: reported, dateTime } = status.targetDamageStatus;
  const before = { status: damage() ?? '', isRestored: isRestored(status), isCycling, reported };
  const next = nextDamage(transitions, before, allowed);
  if (!next) return '';

  const isBack = next === BACK;
  damage(isBack ? reported : next === REMOVE ? undefined : next);
  // A damage of an earlier check keeps its time until its state changes.
  if (dateTime) status.datetime = isBack ? dateTime : moment();
  metaOf(entryAt(place)).damageStatus(damage());
  showWorstDamage(place);
  if (next === REMOVE) return false;
  return isBack ? '' : next;
}
