import { readSafely } from '../../../core/readSafely';
import type { NewWebserviceTask, WebserviceTaskRow } from '../../repository/webserviceQueueData';
import { taskClasses } from './taskClasses';
import type { Call, Task, TaskType } from './wsqTask';

/** Characters that a merged task may have. A short reception is to bring some of what waits, not all or nothing. */
const LARGEST_MERGED = 2 ** 20;
/** Stand in the stored parameters, for `isTraining` and `isPart`. */
const TRAINING_MARK = '_trainingMode';
const PART_MARK = '_part';

export const isReadable = ({ parameters }: WebserviceTaskRow): boolean =>
  typeof parameters === 'object' && parameters !== null;

/** What is known of a task that has not come to a request. */
export const storedCall = (taskType: string, Parameters: string): Call => ({
  request: { httpMethod: 'POST', serviceName: 'WebserviceQueue', methodName: taskType },
  params: { Parameters },
});

export function createTask({ taskType, parameters, uniqueRequestId }: WebserviceTaskRow): Task {
  const getClass = taskClasses[taskType as TaskType];
  if (!getClass) throw new Error('Unknown task type');
  const type = getClass();
  const { [TRAINING_MARK]: isTraining, [PART_MARK]: isPart, ...own } = parameters;
  const task = new type(own as never, uniqueRequestId ?? '');
  return Object.assign(task, { isTraining: !!isTraining, isPart: !!isPart });
}

export const toRow = ({
  type,
  parameters,
  isTraining,
  isPart,
  uniqueRequestId,
}: Task): NewWebserviceTask => ({
  taskType: type,
  parameters: {
    ...parameters,
    ...(isTraining && { [TRAINING_MARK]: true }),
    ...(isPart && { [PART_MARK]: true }),
  },
  uniqueRequestId,
});

/** One task in the place of two that follow one another, unless one of them has been tried already. */
export function mergeRows(row: WebserviceTaskRow, nextRow: WebserviceTaskRow): Task | undefined {
  if (nextRow.taskType !== row.taskType || row.uniqueRequestId || nextRow.uniqueRequestId) return undefined;
  if (row.text.length + nextRow.text.length >= LARGEST_MERGED || !isReadable(nextRow)) return undefined;
  const [task, next] = [createTask(row), createTask(nextRow)];
  if (next.isTraining !== task.isTraining) return undefined;
  // Where one of them lacks what it needs, it fails without the other.
  const merged = readSafely(() => task.merge(next));
  if (merged) merged.isTraining = task.isTraining;
  return merged;
}
