import { moment } from '../../core/date';
import type { CheckStatus } from '../../model/data/checkStatus';
import { damageOf, isRestored, sumUp } from '../check/checkMarks';
import { type CheckPlace, entryAt, metaOf } from '../check/checkTree';
import type { DamageStatus } from '../check/damage';
import { BACK, nextDamage, REMOVE, type Transition } from './damageCycle';

interface Rules {
  transitions: readonly Transition[];
  /** The damage statuses to which the check may move on. */
  allowed: readonly string[];
  isCycling: boolean;
}

/**
 * Moves the damage of a status on, at its place and in what is sent.
 *
 * @returns the new damage status; empty when it is what the report said or has not changed, false when there is none
 *   any more
 */
export function moveDamage(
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
  // A damage of an earlier check keeps its time until something happens to it.
  if (dateTime) status.datetime = isBack ? dateTime : moment();
  metaOf(entryAt(place)).damageStatus(damage());
  sumUp(place);
  if (next === REMOVE) return false;
  return isBack ? '' : next;
}
