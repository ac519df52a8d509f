import { type TaskClass, TaskType } from './wsqTask';
import { SetVehicleCheckResultTask } from './wsqTaskSetVehicleCheckResult';

/**
 * The class behind each stored kind of task. The queue knows it from here: a task of an earlier run must find its
 * class although nothing else has asked for it. Functions, since the classes' modules import the queue in turn.
 */
export const taskClasses: { [Type in TaskType]?: () => TaskClass } = {
  [TaskType.SetVehicleCheckResult]: () => SetVehicleCheckResultTask,
};
