import { unwrap } from 'knockout';
import { hasEntries, isNotEmpty, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { CheckStatus, ReasonCodeEntry } from '../../data/checkStatus';
import { hostImages } from './images';

function hostDamage({ damageStatus, damageClassificationFlags }: ReasonCodeEntry | CheckStatus) {
  const status = unwrap(damageStatus);
  return status && { DamageStatus: status, DamageClassificationFlags: damageClassificationFlags };
}

/**
 * Returns one status of a check. If it has reason codes, these contain the state of the damage.
 *
 * @param withDamage includes the state of the damage
 */
export function hostCheckStatus(status: CheckStatus, withDamage: boolean): HostRecord {
  const reasons = status.reasonCode;
  const AddInfo = {
    ...keep(isTruthy, { Remark: status.remark }),
    ...keep(isNotEmpty, {
      ReasonCodeList: reasons.map((reason) => ({
        ...(withDamage && hostDamage(reason)),
        Code: reason.code,
        ...keep(isTruthy, { Text: reason.text }),
      })),
      ImageList: hostImages(status.image),
    }),
  };
  return {
    ...(withDamage && !reasons.length && hostDamage(status)),
    Value: status.value,
    ...keep(isTruthy, { Text: status.text }),
    DateTime: status.datetime.toISOString(),
    ...keep(hasEntries, { AddInfo }),
  };
}
