import type { DateTime } from '../../core/date';
import type { Model } from '../model';

/** Whether the vehicle drives: by the positions of the device, and by the vehicle's own box. */
export const driving = {
  /** 0: it stands, 1: it drives. */
  getDrivingState(): number {
    return this._driving.state;
  },

  getDrivingStateD8(): number {
    return this._drivingD8.state;
  },

  getLastHaltTime(): DateTime | null {
    return this._driving.lastHaltTime;
  },

  getLastHaltTimeD8(): DateTime | null {
    return this._drivingD8.lastHaltTime;
  },

  /** Nothing follows the present state any more. Gives whether something was to follow. */
  stopDrivingStateChangedTimer(): boolean {
    return this._driving.stopFollowUp();
  },

  stopDrivingStateChangedTimerD8(): boolean {
    return this._drivingD8.stopFollowUp();
  },
} satisfies ThisType<Model>;
