import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { parseOr } from '../../core/json';
import type { Model } from '../model';

/** What the driver or the vehicle does, with its code and its time as ISO 8601 text. */
export interface ActivityRecord extends Record<string, unknown> {
  value: string;
  timestamp: string;
}

const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value));

/** What the driver is doing now, and what he has done. */
export const activities = {
  getActivities(): ActivityRecord[] {
    return copy(this._activities);
  },

  getActivityHistory(): ActivityRecord[] {
    return copy(this._activityHistory);
  },

  /** @param asCurrent takes the place of the running activity of the same value */
  saveActivity(activity: ActivityRecord, asCurrent?: boolean, toHistory?: boolean): void {
    if (asCurrent) {
      this._activities = [...this._activities.filter(({ value }) => value !== activity.value), activity];
      this._storeActivities().catch(ignoreError);
    }
    if (toHistory) {
      this._activityHistory = [...this._activityHistory, activity];
      this._storeActivityHistory().catch(ignoreError);
    }
    this.activitiesDataChangeEvent.dispatch();
  },

  async deleteActivity(value: string): Promise<void> {
    const others = this._activities.filter((activity) => activity.value !== value);
    if (others.length === this._activities.length) return;
    this._activities = others;
    this.activitiesDataChangeEvent.dispatch();
    await this._storeActivities();
  },

  /** Drops the entries that are older than `minutes`. Others can stand before them, from when the clock was wrong. */
  async deleteActivityHistoryEntry(minutes: number): Promise<void> {
    const isYoung = ({ timestamp }: ActivityRecord) => moment().diff(timestamp, 'minutes', true) <= minutes;
    const kept = this._activityHistory.filter(isYoung);
    if (kept.length === this._activityHistory.length) return;
    this._activityHistory = kept;
    this.activitiesDataChangeEvent.dispatch();
    await this._storeActivityHistory();
  },

  /** Once the history is on, it stays on until the next start. @param isAnew forgets what was read before */
  _readActivityHistory(isAnew = false): void {
    if (isAnew) {
      this._useActivityHistory = false;
      this._activityHistory = [];
    }
    if (this._useActivityHistory || !this.mdSettings.getSettings('activityHistory.enable')) return;
    this._useActivityHistory = true;
    this.loadPersistantData('activityHistory')
      .then((text) => {
        this._activityHistory = [...parseOr<ActivityRecord[]>(text, []), ...this._activityHistory];
      })
      .catch(ignoreError);
  },

  _storeActivities(): Promise<void> {
    return this.savePersistantData('activities', JSON.stringify(this._activities));
  },

  _storeActivityHistory(): Promise<void> {
    return this.savePersistantData('activityHistory', JSON.stringify(this._activityHistory));
  },
} satisfies ThisType<Model>;
