import { ignoreError } from '../../core/ignoreError';
import type { GroupageVm } from '../groupageVm';

export const stopOrder = {
  /** Asks the back-end for the order of the stops that it has calculated last, and sets their positions. */
  async getNewOrderingOfStops(): Promise<void> {
    const set = this.data();
    const refIds = Array.from(set.pro(), ({ refId }) => refId);
    if (refIds.length === 0) return;
    const positions = new Map<string, number>();
    for (const stops of Object.values(await this.model.getNewOrderingOfStops(refIds)))
      for (const { traRefId, positionNo } of stops) positions.set(traRefId, positionNo);
    const moved = set.tra().filter(({ refId }) => positions.has(refId));
    if (moved.length === 0) return;
    for (const stop of moved) stop.positionNo = positions.get(stop.refId)!;
    this.saveTraPositionNo(set).catch(ignoreError);
  },
} satisfies ThisType<GroupageVm>;
