import { observable, observableArray } from 'knockout';
import { AppInfo } from '../core/appInfo';
import { applyMixin } from '../core/applyMixin';
import { Container, Inject } from '../core/dependencyInjection';
import { Printer } from '../device/printer';
import { Reporting } from '../device/reporting';
import { MdSettings } from '../masterData/mdSettings';
import { TruckInfoModule } from '../model/box/truckInfoModule';
import { type Message, MessagePriority } from '../model/data/message';
import { MessageSet } from '../model/data/messageSet';
import type { UnreadCounts } from '../model/messages/messenger';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';
import { selection } from './base/entrySelection';
import { type ObservablesOf, updateObservables } from './base/observables';
import { subscribe } from './base/subscriptions';
import { attachments } from './messenger/attachments';
import { composing } from './messenger/composing';
import { addDisplayState, type WithDisplayState } from './messenger/displayState';
import { marking } from './messenger/marking';
import type { MessengerParent } from './messenger/messengerParent';
import { reading } from './messenger/reading';
import { senders } from './messenger/senders';

const operations = {
  ...attachments,
  ...composing,
  ...marking,
  ...reading,
  ...selection,
  ...senders,
};
type Operations = typeof operations;

const settingsFacts = {
  enabled: (mdSettings: MdSettings) => mdSettings.getSettings('core.messenger.enabled'),
  enableSubject: (mdSettings: MdSettings) => mdSettings.getSettings('core.messenger.enableSubject'),
  enableImageAttachment: (mdSettings: MdSettings) =>
    mdSettings.getSettings('core.messenger.enableImageAttachment'),
  subjectMenu: (mdSettings: MdSettings) => mdSettings.getSettings('core.messenger.subjectMenu'),
};

/** Settings that are only read when the module is opened. */
const firstFacts = {
  enableMailingList: (mdSettings: MdSettings) => mdSettings.getSettings('core.messenger.enableMailingList'),
  speechOutputEnabled: (mdSettings: MdSettings) =>
    mdSettings.getSettings('core.messenger.speechOutput.buttonEnable'),
};

export interface MessengerVm extends Operations, ObservablesOf<typeof settingsFacts & typeof firstFacts> {}

/** The messages between the driver and the office. Each file in `messenger/` adds the members for one concern. */
export class MessengerVm {
  @Inject(() => AppInfo) readonly app!: AppInfo;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Printer) readonly printer!: Printer;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => TruckInfoModule) readonly truckInfoModule!: TruckInfoModule;

  /** The numbers of unread messages, by priority. */
  readonly normalCnt = observable(0);
  readonly importantCnt = observable(0);
  readonly emergencyCnt = observable(0);

  /** The shown messages. The first set is empty, and receives no messages. */
  readonly data = observable(new MessageSet());
  readonly activeData = observable<WithDisplayState<Message> | undefined>();

  readonly subject = observable('');
  readonly msgText = observable('');
  /** The recipients that the driver can choose. */
  readonly mailingList = observableArray<string>();
  readonly selectedMailingListEntry = observable<string | null>(null);

  /** The path of the attachment that was saved last. */
  attachmentPath = '';
  attachmentMimeType = '';
  readonly printerStatusObject = observable<Record<'state' | 'text' | 'label' | 'printerId', unknown>>({
    state: 0,
    text: '',
    label: '',
    printerId: '',
  });

  constructor(readonly baseVm: MessengerParent) {
    Container.fillInjectionsOf(this);
    const { mdSettings, model, printer } = this;
    const showSettings = () => updateObservables(this, settingsFacts, mdSettings);
    showSettings();
    updateObservables(this, firstFacts, mdSettings);
    this.data(addDisplayState(new MessageSet(mdSettings.getSettings('core.messenger.threadMode'))));
    this.onUnreadMsgCnt(model.getUnreadMsgCnt());
    const { unreadMsgCntChangedEvent } = model;
    subscribe(baseVm, unreadMsgCntChangedEvent.add, unreadMsgCntChangedEvent.remove, (counts) =>
      this.onUnreadMsgCnt(counts),
    );
    subscribe(baseVm, mdSettings.addListener, mdSettings.removeListener, showSettings);
    baseVm.subscriptions.push(printer.onJobStateChanged((job) => this.onPrinterStatusChanged(job)));
  }

  onUnreadMsgCnt({ normal, important, emergency }: UnreadCounts): void {
    this.normalCnt(normal);
    this.importantCnt(important);
    this.emergencyCnt(emergency);
  }

  getUnreadMsgCnt(): number {
    return this.normalCnt() + this.importantCnt() + this.emergencyCnt();
  }

  getIcon(): string {
    if (this.emergencyCnt() > 0) return 'mox_icons_importantmail mox-red';
    if (this.importantCnt() > 0) return 'mox_icons_importantmail';
    return this.normalCnt() > 0 ? 'mox_icons_mail' : 'mox_icons_nonewmail';
  }

  getMessageIcon(message: Message): string {
    if (this.isSelfCreated(message)) return 'mox_icons_forwardedmail';
    if (message.currentStatus.read) return 'mox_icons_mailopened';
    return message.priority === MessagePriority.Important ? 'mox_icons_importantmail' : 'mox_icons_mail';
  }

  destroy(): void {
    this.model.unsubscribeForMessengerChanges(this.data());
  }
}

applyMixin(MessengerVm.prototype, operations);
