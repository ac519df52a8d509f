export interface Device {
  /** The model of the device; empty until it is known. */
  getDeviceDescription(): string;
  addSystemClockChangedListener(listener: () => void, context?: unknown): void;
}
