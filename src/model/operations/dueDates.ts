import { moment, parseDateTime } from '../../core/date';
import type { AdditionalText } from '../data/additionalText';
import type { Job } from '../data/task/job';
import type { Transaction } from '../data/task/transaction';
import type { Model } from '../model';

const SECOND = 1000;
/** So long after now comes what should have come before. */
const OVERDUE_DELAY = 5 * SECOND;

/** The three alarms that a text can have, and the flags that say which of them are due and were shown. */
const alarms = [
  { at: 'alertDateTime', kind: 'alert', due: 'SHOW_FOR_ALERT_1', shown: 'ALERT_1_SHOWN' },
  { at: 'alertDateTime2', kind: 'alert2', due: 'SHOW_FOR_ALERT_2', shown: 'ALERT_2_SHOWN' },
  { at: 'alertDateTime3', kind: 'alert3', due: 'SHOW_FOR_ALERT_3', shown: 'ALERT_3_SHOWN' },
] as const;

/** The task that a text is about. */
const parentOf: Record<string, ((job: Job) => Job | Transaction | undefined) | undefined> = {
  LAYER_TRANSACTION: (job) => job.transaction()[0],
  LAYER_JOB: (job) => job,
};

interface Alarm {
  /** In milliseconds. */
  time: number;
  flag: string;
  text: AdditionalText;
  parent: unknown;
}

/** When the driver is to be told something next. */
export const dueDates = {
  /** Plans the next alarm of the texts that came with the tours. */
  getNextDueDateForInfotext(): void {
    this.stopAlarmInfoTextTimer();
    if (this.mdSettings.getSettings('alarmInfoText.enabled') !== true) return;
    const found = this._findAlarms();
    const next = Math.min(...found.map(({ time }) => time));
    const due = found.filter(({ time }) => time === next);
    for (const { text, flag, parent } of due) {
      text.flagList.push(flag);
      text.parent = parent;
    }
    this._alertList = Array.from(new Set(due.map(({ text }) => text)));
    if (due.length > 0) this.startAlarmInfoTextTimer(Math.max(next - Date.now(), 0) || OVERDUE_DELAY);
  },

  _findAlarms(): Alarm[] {
    const found: Alarm[] = [];
    for (const job of this.groupageCache.getData(['tra', 'job'], 'job', { toTime: false }).job())
      for (const text of job.target.additionalTextList) {
        const parent = parentOf[text.viewType]?.(job);
        for (const { at, kind, due, shown } of parent ? alarms : []) {
          const time = parseDateTime(text[at]);
          if (text[kind] === 'AT_DATETIME' && time.isValid() && !text.hasFlag(shown))
            found.push({ time: time.valueOf(), flag: due, text, parent });
        }
      }
    return found;
  },

  /** Plans the next look at the driver's licence. */
  getNextDueDateForDriverLicenseCheck(): void {
    this.stopDrvLicenseCheckAppTimer();
    const longest = this.mdSettings.getSettings('driverLicenseCheck.maxAppTimerInterval') * SECOND;
    const rest = this.calcIntervalForDriverLicenseCheck();
    if (longest > 0 && rest !== null)
      this.startDrvLicenseCheckAppTimer(rest > 0 ? Math.min(rest, longest) : OVERDUE_DELAY);
  },

  /** Milliseconds until the driver has to show the licence; null while nobody asks for it. */
  calcIntervalForDriverLicenseCheck(): number | null {
    const appointment = this.registration.getDriverLicenseCheckAppointment();
    return moment.isMoment(appointment) && appointment.isValid() ? appointment.diff(moment()) : null;
  },
} satisfies ThisType<Model>;
