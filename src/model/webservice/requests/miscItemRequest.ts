import { moment } from '../../../core/date';
import { isNotEmpty, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { MiscItem } from '../../data/miscItem';
import type { Registration } from '../../data/registrationRecord';
import { hostKeyValuePairs } from './hostKeyValuePairs';
import { hostOrigin } from './hostOrigin';
import type { RequestContext } from './requestContext';

export const miscItemRequest = (
  items: readonly MiscItem[],
  registration: Registration,
  context: RequestContext,
): { Reqdata: HostRecord } => ({
  Reqdata: {
    ItemStatusList: items.map(({ branch, ident, label, itemType, currentStatus, keyValuePairs }) => ({
      AddInfo: {
        Origin: hostOrigin(registration, context),
        ...keep(isNotEmpty, { KeyValuePairs: hostKeyValuePairs(keyValuePairs) }),
      },
      Item: {
        MiscItem: { Branch: branch, Ident: ident, Label: label, Type: itemType },
        Type: 'MISC_ITEM',
      },
      Text: '',
      Timestamp: moment().toISOString(),
      Value: currentStatus,
    })),
  },
});
