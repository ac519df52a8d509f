import type { ComObject } from '../data/comObject';

/** How a processing has its data sent. It is stored with the processing, as JSON. */
export interface ProcessingOptions {
  /** "OrderData" (also without a name), "OrderManagementProcessing", "DirectHostInterface" or "ProcessingInterface". */
  interface?: string;
  /** The endpoint of a partner, for "DirectHostInterface". */
  directHostId?: string;
  forcePositionUpdate?: boolean;
  sendRefIdInAddGroupageService?: boolean;
  /** Takes the place of the registration where goods are tracked. */
  diffTrackingComObj?: ComObject | null;
  gate?: string;
  transponderId?: string;
}
