import { readSafely } from '../../../core/readSafely';
import type { NewWebserviceTask, WebserviceTaskRow } from '../../repository/webserviceQueueData';
import { taskClasses } from './taskClasses';
import type { Call, Task, TaskType } from './wsqTask';

/**
 * How many characters a merged task may have. If the network is only available for a moment, some smaller requests can
 * be sent, but not a single large one.
 */
const MAX_MERGED_LENGTH = 2 ** 20;
/** Names under which the stored parameters contain `isTraining` and `isPart`. */
const TRAINING_MARK = '_trainingMode';
const PART_MARK = '_part';

export const isReadable = ({ parameters }: WebserviceTaskRow): boolean =>
  typeof parameters === 'object' && parameters !== null;

/**
 * Describes a stored task as if it were a call. Errors and failed calls contain this if the task has sent no request.
 */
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

/** Merges two successive tasks. Returns undefined if this is impossible, or if one of them has been tried already. */
export function mergeRows(row: WebserviceTaskRow, nextRow: WebserviceTaskRow): Task | undefined {
  if (nextRow.taskType !== row.taskType || row.uniqueRequestId || nextRow.uniqueRequestId) return undefined;
  if (row.text.length + nextRow.text.length >= MAX_MERGED_LENGTH || !isReadable(nextRow)) return undefined;
  const [task, next] = [createTask(row), createTask(nextRow)];
  if (next.isTraining !== task.isTraining) return undefined;
  // If one of the two tasks lacks data, they are not merged, so that the other one can still be sent.
  const merged = readSafely(() => task.merge(next));
  if (merged) merged.isTraining = task.isTraining;
  return merged;
}
