import { observable, observableArray } from 'knockout';
import { Container, Inject } from '../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../device/reporting';
import { Model } from '../model/model';
import { type Subscriber, subscribe } from './base/subscriptions';
import type { statuses } from './base/vehicleStatuses';

type SaveActivity = typeof statuses.saveActivityStatus;

/** An input for a remark of the driver, as the settings describe it. */
interface Remark {
  visible: unknown;
  generateCaption?: boolean;
  /** Translation key of the label. */
  caption?: string;
  value(): string;
}

interface ActivityParent extends Subscriber {
  readonly module: { step(result?: unknown, addInfo?: unknown): void };
  i18nTranslate(key: string): string;
  saveActivityStatus(...activity: Parameters<SaveActivity>): Promise<void>;
}

/** The driver's activities, running and past. */
export class ActivityVm {
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  /** The chosen activity, and its translated name in `text`. */
  readonly value = observable('');
  readonly text = observable('');
  readonly remarks = observableArray<Remark>();
  readonly activities = observableArray<ReturnType<Model['getActivities']>[number]>();
  readonly activityHistory = observableArray<ReturnType<Model['getActivityHistory']>[number]>();

  constructor(readonly baseVm: ActivityParent) {
    Container.fillInjectionsOf(this);
    this.showStored();
    const { activitiesDataChangeEvent } = this.model;
    subscribe(baseVm, activitiesDataChangeEvent.add, activitiesDataChangeEvent.remove, () =>
      this.showStored(),
    );
  }

  findActivity(value: string): boolean {
    return this.activities().some((activity) => activity.value === value);
  }

  /** @param goNext ends the current step with the result "next", and passes the three other flags to the workflow */
  setActivity(
    value: string,
    goNext?: boolean,
    deleteFlag?: boolean,
    saveFlag?: boolean,
    viewFlag?: boolean,
  ): void {
    if (!value) return;
    this.choose(value);
    if (goNext) this.baseVm.module.step('next', { delete: deleteFlag, save: saveFlag, view: viewFlag });
  }

  /** @param keepCurrent shows the activity as running until another one with the same code begins */
  async saveActivity(
    value?: string,
    keepCurrent?: boolean,
    speedPeriods?: Parameters<SaveActivity>[10],
  ): Promise<void> {
    if (value) this.choose(value);
    const saved = this.value();
    await this.baseVm.saveActivityStatus(
      saved,
      this.text(),
      this.getRemark(),
      ...([undefined, undefined, undefined, undefined, undefined, undefined, undefined] as const),
      speedPeriods,
      false,
      keepCurrent,
    );
    this.log('saveActivity', `Saved activity: ${saved}`);
  }

  async deleteActivity(value: string): Promise<void> {
    await this.model.deleteActivity(value);
    this.log('deleteActivity', `Deleted activity: ${value}`);
  }

  async deleteActivityHistoryEntry(maxAgeMinutes: number): Promise<void> {
    const count = this.activityHistory().length;
    await this.model.deleteActivityHistoryEntry(maxAgeMinutes);
    const deleted = count - this.activityHistory().length;
    this.log('deleteActivityHistoryEntry', `Old activityHistoryEntries deleted: ${deleted}`);
  }

  destroy(): void {}

  private choose(value: string): void {
    this.value(value);
    this.text(this.baseVm.i18nTranslate(`activity.${value}`));
  }

  private getRemark(): string {
    const remarks = this.remarks();
    const texts = remarks.map(({ visible, generateCaption, caption = '', value }, index) => {
      if (!visible) return '';
      const label = generateCaption ? `${this.baseVm.i18nTranslate(caption)} ` : '';
      return label + value() + (index < remarks.length - 1 ? '; ' : '');
    });
    return texts.join('');
  }

  private showStored(): void {
    this.activities(this.model.getActivities());
    this.activityHistory(this.model.getActivityHistory());
  }

  private log(functionName: string, text: string): void {
    this.reporting.report(ReportingLevel.NORMAL, 'activity', 'viewmodel/activityVm', functionName, text);
  }
}
