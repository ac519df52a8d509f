/*
 * Holds the rules for smaller parts of a task, such as reason codes, additional texts, opening
 * hours and tracking statuses. Most of them only copy fields, while subMapping hands nested lists
 * and objects to other rules by name. The names are plain texts that taskMapping.ts also passes to
 * toRecordOf and toRecordsOf, so renaming a rule here means changing it there as well.
 */
import { moment } from '../../../core/date';
import { type MappingTable, toRecord } from '../../../core/objectMapper';
import type { AdditionalText } from '../../data/additionalText';
import type { OpeningHours } from '../../data/openingHours';
import type { ReasonCode } from '../../data/reasonCode';
import type { ReceiverRouting } from '../../data/receiverRouting';
import type { TrackingStatus } from '../../data/trackingStatus';
import { type HostFields, hostFields } from '../hostFields';

/**
 * Exported, so a change affects importers as well as the receiverRouting rule below.
 */
export const receiverRoutingFields: HostFields<ReceiverRouting> = hostFields<ReceiverRouting>(
  'productId',
  'productText',
  'postcode',
  'country',
);

/**
 * Keys are names in the element, values are members of OpeningHours; the final step of
 * openingHours needs both.
 */
const hours = hostFields<OpeningHours>('from1', 'to1', 'from2', 'to2');

/**
 * Shared by taskSummary and checkpointSummary. These are plain strings, so the compiler does not
 * notice a misspelt name.
 */
const summary = ['sumUnitWeightDone', 'sumUnitWeightTotal', 'unitCountDone', 'unitCountTotal'];

/** Rules for details of the tasks of a tour, except for goods. */
export const taskDetailMappings: MappingTable = {
  reasonCode: { setValues: toRecord(hostFields<ReasonCode>('recType', 'code', 'remark', 'text')) },
  additionalText: {
    setValues: toRecord({
      ...hostFields<AdditionalText>('text', 'no', 'recType', 'additionalCode', 'priority', 'viewType'),
      ...hostFields<AdditionalText>('alert', 'alertSound', 'alertDateTime', 'alertOffset'),
      ...hostFields<AdditionalText>('alert2', 'alertSound2', 'alertDateTime2', 'alertOffset2'),
      ...hostFields<AdditionalText>('alert3', 'alertSound3', 'alertDateTime3', 'alertOffset3'),
    }),
  },
  freightTerms: { setValues: toRecord({ No: 'no', Text: 'text' }) },
  receiverRouting: {
    setValues: toRecord(receiverRoutingFields),
    subMapping: {
      source: 'RelationList',
      dest: 'root.relationList',
      map: 'relationElement',
      objectName: 'Object',
    },
  },
  relationElement: { setValues: toRecord({ RecType: 'recType', Value: 'value' }) },
  openingHours: {
    // This rule has no setValues: the texts must become durations, so this step alone fills the
    // record.
    final(target: OpeningHours, _context, source: Record<string, string | null>) {
      // Missing, null and empty texts are skipped, because moment.duration(null) is a duration of
      // zero and would look like midnight. The text 00:00 is not empty, so a real midnight is
      // kept.
      for (const [name, member] of Object.entries(hours))
        if (source[name]) Object.assign(target, { [member]: moment.duration(source[name]) });
    },
  },
  trackingStatus: {
    setValues: toRecord(hostFields<TrackingStatus>('dateTime', 'value', 'text')),
    subMapping: [
      { source: 'ReasonCodeList', dest: 'root.reasonCode', map: 'reasonCode', objectName: 'ReasonCode' },
      { source: 'CurrentComObject', dest: 'root.currentComObj', map: 'comObject' },
      { source: 'PreviousComObject', dest: 'root.previousComObj', map: 'comObject' },
    ],
  },
  taskSummary: { setValues: toRecord(hostFields<Record<string, unknown>>(...summary)) },
  checkpointSummary: {
    setValues: toRecord(
      hostFields<Record<string, unknown>>('checkpoint', 'ordersCountDone', 'ordersCountTotal', ...summary),
    ),
  },
};
