import type { ComObject } from '../data/comObject';

/** Options for sending the data of a processing. They are stored with the processing, as JSON. */
export interface ProcessingOptions {
  /**
   * Name of the service: "OrderManagementProcessing", "DirectHostInterface", "OrderData" (the default for new tasks and
   * statuses) or "ProcessingInterface" (the default for requests about the processing itself).
   */
  interface?: string;
  /** The endpoint of a partner, for "DirectHostInterface". */
  directHostId?: string;
  forcePositionUpdate?: boolean;
  sendRefIdInAddGroupageService?: boolean;
  /** The addressee that replaces the registration when goods are tracked. */
  diffTrackingComObj?: ComObject | null;
  gate?: string;
  transponderId?: string;
}
