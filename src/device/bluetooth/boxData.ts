/** What the telematics box tells its listeners. */

/** From the tachograph and the engine; -1 or an empty text where the box has nothing. Times are Unix seconds. */
export type EisChannelData = [
  tachoTime: number,
  workingState: number,
  workingStateTime: number,
  driver1State: number,
  driver1Id: string,
  driver1Time: number,
  driver2State: number,
  driver2Id: string,
  driver2Time: number,
  /** In metres. */
  vehicleDistance: number,
  fuelConsumption: number,
  fuelLevel: number,
];

/** Something that happened on the road, such as hard braking. */
export type EisEventData = [
  type: number,
  source: number,
  period: number,
  timestamp: number,
  duration: number,
  driverCardNumber: string,
  idTimestamp: number,
  idCounter: number,
  value1: unknown,
  value2: unknown,
  value3: unknown,
];
