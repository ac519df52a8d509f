import { type ObservableArray, observable, observableArray, pureComputed } from 'knockout';
import { applyMixin } from '../core/applyMixin';
import { Container, Inject } from '../core/dependencyInjection';
import type { LongTimer } from '../core/longTimer';
import { evaluateSetting } from '../core/settingsExpression';
import { Reporting, ReportingLevel } from '../device/reporting';
import { MdDddDriverEvent } from '../masterData/mdDddDriverEvent';
import { MdSettings } from '../masterData/mdSettings';
import type { TachoArchiveComment } from '../model/data/tachoArchiveComment';
import type { TachoArchiveInstruction } from '../model/data/tachoArchiveInstruction';
import type { TachoArchiveOrganizerTask } from '../model/data/tachoArchiveOrganizerTask';
import type { TachoArchiveViolation } from '../model/data/tachoArchiveViolation';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';
import type { DriverEventEntry } from '../model/registration/storedTachoArchive';
import { selection } from './base/entrySelection';
import { type ObservablesOf, updateObservables } from './base/observables';
import { type Subscriber, subscribe } from './base/subscriptions';
import { comments } from './tachoArchiveLog/comments';
import { driverEvents } from './tachoArchiveLog/driverEvents';
import {
  type Entry,
  type EntryKind,
  entryTests,
  findByHash,
  kindOf,
  sortByTime,
} from './tachoArchiveLog/logEntries';

const operations = {
  ...comments,
  ...driverEvents,
  ...entryTests,
  ...selection,
};
type Operations = typeof operations;

const settingsFacts = {
  enabled: (mdSettings: MdSettings) => mdSettings.getSettings('tachoArchiveLog.enabled'),
  iconVisible: (mdSettings: MdSettings) => mdSettings.getSettings('tachoArchiveLog.iconVisible'),
  iconCss: (mdSettings: MdSettings) => mdSettings.getSettings('tachoArchiveLog.iconCss'),
  iconStyle: (mdSettings: MdSettings) => mdSettings.getSettings('tachoArchiveLog.iconStyle'),
  oldestEntryFirst: (mdSettings: MdSettings) => mdSettings.getSettings('tachoArchiveLog.oldestEntryFirst'),
  useDddDriverEventMasterData: (mdSettings: MdSettings) =>
    mdSettings.getSettings('core.masterData.dddDriverEvent'),
  minLeap: (mdSettings: MdSettings) => mdSettings.getSettings('tachoArchiveLog.minLeap'),
  maxLeap: (mdSettings: MdSettings) => mdSettings.getSettings('tachoArchiveLog.maxLeap'),
  offsetDays: (mdSettings: MdSettings) => mdSettings.getSettings('tachoArchiveLog.offsetDays'),
  closeOnRegChg: (mdSettings: MdSettings) => mdSettings.getSettings('tachoArchiveLog.closeOnRegChg'),
  /** The interval in seconds. */
  delayCommentReqTimerPeriod: (mdSettings: MdSettings) =>
    mdSettings.getSettings('tachoArchiveLog.webservice.commentReqDelay'),
};

const archiveLists = {
  tachoArchiveInstructionList: (registration: Registration) => registration.getTachoArchiveLogInstructions(),
  tachoArchiveViolationList: (registration: Registration) => registration.getTachoArchiveLogViolations(),
  tachoArchiveOrganizerTaskList: (registration: Registration) =>
    registration.getTachoArchiveLogOrganizerTasks(),
  tachoArchiveSpecialActivitiesList: (registration: Registration) =>
    registration.getTachoArchiveLogSpecialActivities(),
  tachoArchiveCommentList: (registration: Registration) => registration.getTachoArchiveLogComments(),
  tachoArchiveEventList: (registration: Registration) => registration.getTachoArchiveLogEvents(),
  tachoArchiveFaultList: (registration: Registration) => registration.getTachoArchiveLogFaults(),
  tachoArchiveDriverEventList: (registration: Registration) => registration.getTachoArchiveLogDriverEvents(),
};
type ArchiveLists = {
  readonly [Name in keyof typeof archiveLists]: ObservableArray<
    ReturnType<(typeof archiveLists)[Name]>[number]
  >;
};

export interface TachoArchiveLogVm extends Operations, ArchiveLists, ObservablesOf<typeof settingsFacts> {}

/**
 * Shows the records that the office has from the driver's tachograph, and the instructions of the office for the
 * driver.
 */
export class TachoArchiveLogVm {
  @Inject(() => MdDddDriverEvent) readonly mdDddDriverEvent!: MdDddDriverEvent;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Registration) readonly registration!: Registration;
  @Inject(() => Reporting) readonly reporting!: Reporting;

  readonly tachoArchiveUnreadInstructionList = pureComputed(() =>
    this.tachoArchiveInstructionList().filter(({ readTimestamp }) => !readTimestamp.isValid()),
  );
  readonly tachoArchiveEntryList = pureComputed(() =>
    sortByTime(
      [
        ...this.tachoArchiveInstructionList(),
        ...this.tachoArchiveViolationList(),
        ...this.tachoArchiveOrganizerTaskList(),
        ...this.tachoArchiveSpecialActivitiesList(),
        ...this.tachoArchiveEventList(),
        ...this.tachoArchiveFaultList(),
        ...this.tachoArchiveDriverEventList(),
      ],
      this.oldestEntryFirst(),
    ),
  );

  /** Kind and hash of the active entry. If an update replaces the entry, the new one with the same hash is active. */
  readonly activeDataType = observable<EntryKind>('instruction');
  readonly activeDataHash = observable('');
  /**
   * The entry that was selected last. Kind and hash are not enough to find an event that the driver has just reported,
   * because it has no hash yet.
   */
  private readonly chosen = observable<Entry | undefined>();
  readonly activeData = pureComputed<Entry | undefined>({
    read: () => {
      const [kind, hash, chosen] = [this.activeDataType(), this.activeDataHash(), this.chosen()];
      const isActive = (entry: Entry) =>
        kindOf(entry) === kind && entry.hash === hash && (!!hash || entry === chosen);
      return this.tachoArchiveEntryList().find(isActive);
    },
    write: (entry) => {
      const kind = kindOf(entry);
      if (kind) this.activeDataType(kind);
      this.activeDataHash((kind && entry?.hash) ?? '');
      this.chosen(entry);
    },
  });
  readonly commentsForActiveEntry = observableArray<TachoArchiveComment>();

  readonly viewDddDriverEventList: ObservableArray<object>;
  readonly selectedDddDriverEvent = observable<DriverEventEntry | undefined>();
  readonly commentText = observable('');
  delayCommentReqTimer?: LongTimer;

  constructor(readonly baseVm: Subscriber) {
    Container.fillInjectionsOf(this);
    const { mdSettings, registration } = this;
    const showSettings = () => updateObservables(this, settingsFacts, mdSettings);
    showSettings();
    for (const name of Object.keys(archiveLists)) Object.assign(this, { [name]: observableArray() });
    this.showArchive();
    this.viewDddDriverEventList = observableArray<object>(this.mdDddDriverEvent.sorted());

    subscribe(baseVm, mdSettings.addListener, mdSettings.removeListener, showSettings);
    const { tachoArchiveLogChangedEvent } = registration;
    subscribe(baseVm, tachoArchiveLogChangedEvent.add, tachoArchiveLogChangedEvent.remove, () =>
      this.showArchive(),
    );
  }

  /** Whether to show the icon, by an expression of the settings. Each call is logged. */
  getIconVisible(): unknown {
    const text = this.iconVisible();
    if (!text || !this.enabled()) return false;
    const source = {
      tags: 'application',
      module: 'viewmodel/tachoArchiveLogVm',
      functionName: 'iconVisibleCondition',
    };
    const failed = {};
    const fault = 'iconVisibleCondition Syntax: ';
    const isVisible = evaluateSetting(text, { self: this }, { ...source, fault }, failed);
    if (isVisible === failed) return false;
    const { tags, module, functionName } = source;
    this.reporting.report(ReportingLevel.IMPORTANT, tags, module, functionName, String(!!isVisible));
    return isVisible || false;
  }

  getIconCss(): string {
    return this.iconCss();
  }

  getIconStyle(): string {
    return this.iconStyle();
  }

  getViolationIcon(type: string): string | undefined {
    return this.mdSettings.getSettings<string | undefined>(`tachoArchiveLog.violationIcons.${type}`);
  }

  getAppointmentIcon(type: string): string | undefined {
    return this.mdSettings.getSettings<string | undefined>(`tachoArchiveLog.appointmentIcons.${type}`);
  }

  getSpecialActivityIcon(type: string): string | undefined {
    return this.mdSettings.getSettings<string | undefined>(`tachoArchiveLog.specialActivityIcons.${type}`);
  }

  /** Returns the colour for a task. If its first appointment is not done, the severity decides. */
  getAppointmentColor({ appointmentList: [first], severity }: TachoArchiveOrganizerTask): string {
    const colors = this.mdSettings.getSettings('tachoArchiveLog.appointmentColor');
    if (first?.timestamps.doneTimestamp.isValid()) return colors.doneAppointments;
    if (severity === 'DEADLINE') return colors.severityDeadline;
    return severity === 'WARNING' ? colors.severityWarning : colors.severityOK;
  }

  getViolationsForInstruction({ violationHashes }: TachoArchiveInstruction): TachoArchiveViolation[] {
    return findByHash(this.tachoArchiveViolationList(), violationHashes);
  }

  getInstructionsCntForStatus(status: string): number {
    return this.tachoArchiveInstructionList().filter((instruction) => instruction.status === status).length;
  }

  setActiveEntry(entry: Entry): true {
    this.activeData(entry);
    return true;
  }

  async markInstructionAsRead(): Promise<void> {
    const entry = this.activeData();
    if (this._isNew(entry)) await this.registration.markInstructionAsRead(entry.clone());
  }

  /** Called when the driver has signed the instruction. */
  async markInstructionAsProcessed(): Promise<void> {
    const entry = this.activeData();
    if (this.isInstruction(entry) && !entry.processedTimestamp.isValid())
      await this.registration.markInstructionAsProcessed(entry.clone());
  }

  /** Requests the entries from the back-end. Both times are ISO 8601 texts. */
  getTachoArchiveLog(updateOnly: boolean, from?: string | null, to?: string | null): Promise<void> {
    return this.model.getTachoArchiveLog(updateOnly, from, to);
  }

  destroy(): void {
    this.stopDelayCommentReqTimer();
  }

  _getEntries(): readonly Entry[] {
    return this.tachoArchiveEntryList();
  }

  _isNew(entry: unknown): entry is TachoArchiveInstruction {
    return this.isInstruction(entry) && !entry.readTimestamp.isValid();
  }

  private showArchive(): void {
    for (const [name, read] of Object.entries(archiveLists))
      (this[name as keyof ArchiveLists] as ObservableArray<unknown>)([...read(this.registration)]);
  }
}

applyMixin(TachoArchiveLogVm.prototype, operations);
