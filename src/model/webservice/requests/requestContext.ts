import type { ObjectSerializer } from '../../../core/objectSerializer';

/** What requests are made with besides the records. */
export interface RequestContext {
  serializer: Pick<ObjectSerializer, 'serialize'>;
  /** A device without an addressee of its own acts for that of its hub. */
  actsForHub: boolean;
  deviceType: string;
  uniqueDeviceId: string;
}
