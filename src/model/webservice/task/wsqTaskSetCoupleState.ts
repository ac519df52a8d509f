import type { CoupleState } from '../../data/coupleState';
import { api } from '../api';
import { coupleStateRequest } from '../requests/coupleStates';
import { reportTask, TaskType } from './wsqTask';

/** Reports that a trailer or loading units were coupled to a vehicle, or uncoupled. */
export class SetCoupleStateTask extends reportTask(
  TaskType.SetCoupleState,
  api.DeviceCombinationRecognition.SetCoupleStateWithNos,
) {
  static create(states: readonly CoupleState[]): SetCoupleStateTask {
    return new SetCoupleStateTask({ params: coupleStateRequest(states) });
  }
}
