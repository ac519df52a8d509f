import { writtenValue } from '../../../core/defineProps';
import { hasEntries, isPresent, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { AdditionalText } from '../../data/additionalText';
import type { PositionInfo } from '../../data/positionInfo';
import type { ReceiverRouting } from '../../data/receiverRouting';
import { hostFields, toHost } from '../hostFields';
import { positionInfoFields } from '../mapping/goodsMapping';
import { receiverRoutingFields } from '../mapping/taskDetailMapping';
import { hostKeyValuePairs } from './hostKeyValuePairs';

const additionalTextFields = {
  ...hostFields<AdditionalText>('recType', 'alert', 'alertDateTime', 'alert2', 'alertDateTime2', 'alert3'),
  ...hostFields<AdditionalText>('alertDateTime3', 'viewType', 'additionalCode', 'text', 'no', 'priority'),
};

export const hostAdditionalTexts = (texts?: readonly AdditionalText[] | null): HostRecord[] =>
  (texts ?? []).map((text) => keep(isTruthy, toHost(text, additionalTextFields)));

export function hostReceiverRouting(routing?: ReceiverRouting | null): HostRecord | null {
  if (!routing) return null;
  const relations = (routing.relationList ?? []).map(({ recType, value }) => ({
    RecType: recType,
    Value: value,
  }));
  const host = {
    ...keep(isTruthy, toHost(routing, receiverRoutingFields)),
    ...(relations.length && { RelationList: relations }),
  };
  return hasEntries(host) ? host : null;
}

function hostPositionInfo(position: PositionInfo): HostRecord {
  const written: HostRecord = {};
  for (const [name, member] of Object.entries(positionInfoFields))
    written[name] = writtenValue(position, member);
  const status = position.status as { value?: string; remark?: string } | null;
  return {
    Id: position.id || null,
    ...keep(isPresent, written),
    ...(status && { Status: { Value: status.value ?? '', ...keep(isTruthy, { Remark: status.remark }) } }),
    ...(position.keyValuePairs && { KeyValuePairs: hostKeyValuePairs(position.keyValuePairs) }),
  };
}

export const hostPositionInfos = (positions?: readonly PositionInfo[] | null): HostRecord[] =>
  (positions ?? []).map(hostPositionInfo);
