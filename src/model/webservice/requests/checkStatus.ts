import { unwrap } from 'knockout';
import { hasEntries, isNotEmpty, isSet, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { CheckStatus, ReasonCodeEntry } from '../../data/checkStatus';
import { hostImages } from './images';

function hostDamage({ damageStatus, damageClassificationFlags }: ReasonCodeEntry | CheckStatus) {
  const status = unwrap(damageStatus);
  return status && { DamageStatus: status, DamageClassificationFlags: damageClassificationFlags };
}

/**
 * One finding of a check. Its damage state stands with the reasons where there are any.
 *
 * @param withDamage the check knows what became of the damages of earlier checks
 */
export function hostCheckStatus(status: CheckStatus, withDamage: boolean): HostRecord {
  const reasons = status.reasonCode;
  const AddInfo = {
    ...keep(isSet, { Remark: status.remark }),
    ...keep(isNotEmpty, {
      ReasonCodeList: reasons.map((reason) => ({
        ...(withDamage && hostDamage(reason)),
        Code: reason.code,
        ...keep(isSet, { Text: reason.text }),
      })),
      ImageList: hostImages(status.image),
    }),
  };
  return {
    ...(withDamage && !reasons.length && hostDamage(status)),
    Value: status.value,
    ...keep(isSet, { Text: status.text }),
    DateTime: status.datetime.toISOString(),
    ...keep(hasEntries, { AddInfo }),
  };
}
