/** Values that many parts of the app share. Settings, the database and requests contain them. */

/** The type of the values in one of these tables. */
export type ValueOf<Table> = Table[keyof Table];

/** State of the device's tour. */
export const TourState = {
  TOUREND: 0,
  PRELOADED: 20,
  PREVIEW: 25,
  LOADING_PROCESS: 50,
  UNLOADING_PROCESS: 60,
  EMERGENCY_TOUR: 99,
  TOURSTART: 100,
  TOUR_ARRIVAL_DEPOT: 200,
} as const;
export type TourState = ValueOf<typeof TourState>;

/** The source of the registered vehicle: the box, the dialogue, an expression of the settings, or several of them. */
export const VehicleLogon = {
  BOTH_DRAVIK_DIALOG: 0,
  CONFIG: 1,
  DIALOG: 2,
  DRAVIK: 10,
  HYBRID_DRAVIK: 12,
  DRAVIK_GPS: 20,
  BOTH_DRAVIK: 21,
  DRAVIK_DRAVIK_GPS_DIALOG: 22,
  DRAVIK_GPS_DIALOG: 23,
} as const;
export type VehicleLogon = ValueOf<typeof VehicleLogon>;

/** How a vehicle or a driver was registered. */
export const RegistrationType = {
  DRAVIK: 't',
  MANUALLY: 'm',
  DRIVER: 'd',
  PRELOAD_DLG: 'p',
  PROCESS: 'ps',
  TOURSTART_DLG: 'ts',
  MASTER_DATA: 'md',
  DRAVIK_GPS: 'tgps',
  SERVER_PUSH: 'sp',
} as const;
export type RegistrationType = ValueOf<typeof RegistrationType>;

export const BinaryState = { Negative: 0, Positive: 1 } as const;
export type BinaryState = ValueOf<typeof BinaryState>;

export const TernaryState = { Unkown: -1, Negative: 0, Positive: 1 } as const;
export type TernaryState = ValueOf<typeof TernaryState>;

/** Whether a remark or a photo is optional, mandatory or already there. */
export const EditState = {
  NO: 'no',
  OPTIONAL: 'optional',
  CALL: 'call',
  MANDATORY: 'mandatory',
  ACQUIRED: 'acquired',
} as const;
export type EditState = ValueOf<typeof EditState>;
