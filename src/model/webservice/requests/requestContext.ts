import type { ObjectSerializer } from '../../../core/objectSerializer';

/** Data that requests need besides the records. */
export interface RequestContext {
  serializer: Pick<ObjectSerializer, 'serialize'>;
  /** Whether a device without an addressee of its own sends the addressee of its hub. */
  actsForHub: boolean;
  deviceType: string;
  uniqueDeviceId: string;
}
