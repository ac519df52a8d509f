/** Kinds of requests that are repeated until they succeed. The numbers are stored, so they must never change. */
export enum OnlineTaskCategory {
  CATEGORY_MESSAGES = 3,
  CATEGORY_GROUPAGE = 4,
  CATEGORY_GEOTRACK = 5,
  CATEGORY_DEVICEINFO = 9,
  CATEGORY_SAVEFILE = 10,
  CATEGORY_REPORTS = 11,
  CATEGORY_FAILEDWEBSERVICE = 12,
  CATEGORY_SETTINGSREQ = 13,
  CATEGORY_CONFIGACTIVATED = 14,
  CATEGORY_TRANSLATIONUPD = 15,
  CATEGORY_DEVICESTATS = 16,
  CATEGORY_DATALOCK = 17,
  CATEGORY_LOCKED_VERSIONS = 18,
  CATEGORY_DRIVER_LICENSE = 19,
  CATEGORY_DEPOT_GEOFENCE = 20,
  CATEGORY_VEHICLE_GEOFENCE = 21,
  CATEGORY_ADDRESSES = 22,
  CATEGORY_CUSTOMERS = 23,
  CATEGORY_ANONYMOUS = 24,
  CATEGORY_TACHO_ARCHIVE_LOG = 25,
  CATEGORY_TACHO_ARCHIVE_COMMENT = 26,
  CATEGORY_TACHO_ARCHIVE_ITEM_COMMENT = 27,
  CATEGORY_ETA_UPDATE = 28,
  CATEGORY_REAL_TOURS = 29,
}

export enum OnlineTaskPriority {
  PRIORITY_UNCRITICAL = 1,
  PRIORITY_LOW = 2,
  PRIORITY_BELOW_NORMAL = 3,
  PRIORITY_NORMAL = 4,
  PRIORITY_ABOVE_NORMAL = 5,
  PRIORITY_IMPORTANT = 6,
  PRIORITY_CRITICAL = 7,
}

// biome-ignore lint/suspicious/noExplicitAny: every category has parameters of its own
type Parameters = any;

export interface OnlineTaskRule {
  attempt(parameters: Parameters): Promise<unknown>;
  /** Whether the request has lost its purpose. It is then deleted without being sent. */
  isObsolete?(parameters: Parameters): boolean;
  /**
   * Whether only this request is deleted when it has succeeded. Otherwise, the earlier requests of the category are
   * deleted, too, because this one includes their data.
   */
  isSingle?: boolean;
  /**
   * How many attempts may fail, counting only errors for which `counts` returns true. After one more, the request is
   * given up, or tried once a day if `onGivenUp` is missing.
   */
  limit?: { tries: number; counts(error: unknown): boolean; onGivenUp?(parameters: Parameters): void };
}
