import type { CoupleState } from '../../data/coupleState';
import { api } from '../api';
import { coupleStateRequest } from '../requests/coupleStateRequest';
import { createReportTaskClass, TaskType } from './wsqTask';

/** Reports that a trailer or loading units were coupled to a vehicle, or uncoupled. */
export class SetCoupleStateTask extends createReportTaskClass(
  TaskType.SetCoupleState,
  api.DeviceCombinationRecognition.SetCoupleStateWithNos,
) {
  static create(states: readonly CoupleState[]): SetCoupleStateTask {
    return new SetCoupleStateTask({ params: coupleStateRequest(states) });
  }
}
