import type { MasterDataAnswer } from '../../contracts/masterDataRequests';
import { type DateTime, moment, parseDateTime } from '../../core/date';
import type { ServerAnswer } from './client';

/** Returns the back-end's time of an answer, or the device's time if the answer has none. */
export function serverTimeOf({ ResponseData }: ServerAnswer): DateTime {
  const time = ResponseData.ServerData?.DateTime;
  return time ? parseDateTime(time) : moment();
}

/** Returns the content of an answer with its time. The content is an empty list if nothing has changed. */
export const masterDataAnswer = <T>(
  answer: ServerAnswer,
  content?: T | null,
): MasterDataAnswer<T | never[]> => ({
  requestTime: serverTimeOf(answer),
  content: content ?? [],
});
