import type { MasterDataAnswer } from '../../contracts/masterDataRequests';
import { type DateTime, moment, parseDateTime } from '../../core/date';
import type { ServerAnswer } from './client';

/** When the back-end answered, by its own clock if it says so. */
export function serverTimeOf({ ResponseData }: ServerAnswer): DateTime {
  const time = ResponseData.ServerData?.DateTime;
  return time ? parseDateTime(time) : moment();
}

/** Without content nothing has changed. */
export const masterDataAnswer = <T>(
  answer: ServerAnswer,
  content?: T | null,
): MasterDataAnswer<T | never[]> => ({
  requestTime: serverTimeOf(answer),
  content: content ?? [],
});
