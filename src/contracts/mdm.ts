/** The agent that manages the device. */
export interface Mdm {
  isInstalled(): boolean;
}
