import type { DateTime } from '../../core/date';
import type { GroupageVm } from '../groupageVm';

/**
 * Values from the vehicle's box. The current values are null until the box has reported the registered vehicle.
 *
 * `delegateMembers` would make these members read-only, because the service has its functions in fields.
 */
export const boxValues = {
  getCurrentMilage(): number | null {
    return this.truckInfoModule.currentMileage();
  },

  getLastMilage(): number {
    return this.truckInfoModule.getLastMileage();
  },

  getLastTachoTime(): DateTime | undefined {
    return this.truckInfoModule.getLastTachoTime();
  },

  getCurrentDriver(): string | null | undefined {
    return this.truckInfoModule.currentDriver();
  },

  getLastDriver(): string | undefined {
    return this.truckInfoModule.getLastDriver();
  },

  getCurrentCoDriver(): string | null | undefined {
    return this.truckInfoModule.currentCoDriver();
  },

  getLastCoDriver(): string | undefined {
    return this.truckInfoModule.getLastCoDriver();
  },
} satisfies ThisType<GroupageVm>;
