import { moment } from '../../core/date';
import { evaluateSetting } from '../../core/settingsExpression';
import type { Image } from '../../model/data/image';
import { Message, MessagePriority, MessageSender } from '../../model/data/message';
import { MessageAttachment } from '../../model/data/messageAttachment';
import { MessageStatus } from '../../model/data/messageStatus';
import type { MessengerVm } from '../messengerVm';

const SERVER_LIST = 'SERVER_LIST';
const KEYWORD = '#docscanner:';

/** The types of pictures that come from cameras. All other content is sent as PDF. */
const pictureTypes = ['jpeg', 'bmp', 'gif', 'png', 'tiff'];

/** Writes messages. */
export const composing = {
  setSubject(key: string): void {
    this.subject(this.baseVm.i18nTranslate(key));
    this.baseVm.module.step('');
  },

  /**
   * Loads the addresses of the back-end and of the settings, each once. A "-" before an address in the settings
   * excludes it.
   */
  async requestMailingList(): Promise<void> {
    this.mailingList([]);
    const configured: string[] = evaluateSetting(
      this.mdSettings.getSettings('core.messenger.mailingList'),
      { self: this.baseVm, item: undefined },
      {
        tags: 'application',
        module: 'viewmodel/messengerVm',
        functionName: 'requestMailingList',
        fault: 'mailingList Syntax: ',
      },
      [],
    );
    const known = configured.includes(SERVER_LIST) ? await this.model.requestMailingList(false) : [];
    const wanted = [
      ...known.filter((entry) => !configured.includes(`-${entry}`)),
      ...configured.filter((entry) => entry !== SERVER_LIST && !entry.startsWith('-')),
    ];
    this.mailingList([...new Set(wanted)]);
  },

  /** Creates a message. Resolves when it is stored; it is sent as soon as possible. */
  async createNewMessage(
    replyTo?: Message | null,
    imageElements: readonly { images(): readonly Image[] }[] = [],
  ): Promise<void> {
    const images = ([] as Image[]).concat(...imageElements.map((element) => element.images()));
    const now = moment();
    const currentStatus = Object.assign(new MessageStatus(), { dateTime: now });
    this._addVehicleValues(currentStatus);
    const message = Object.assign(new Message(), {
      inReplyToId: replyTo?.messageId ?? '',
      // Empty for the first message of a thread. The id of this message then also becomes the id of the thread.
      messageThreadId: replyTo?.messageThreadId ?? '',
      priority: MessagePriority.Normal,
      dateTime: now,
      sender:
        this._findSender() ??
        Object.assign(new MessageSender(), { deviceId: this.baseVm.registration.deviceId() }),
      origin: this._getOrigin(),
      subject: this.subject(),
      msgText: this.msgText(),
      mailingList: this.selectedMailingListEntry() ?? '',
      currentStatus,
      attachmentList: images.map((image) => this.convertImageToAttachment(image)),
    });
    await this.model.createNewMessage(message);
    this.data().addMessage(message);
  },

  convertImageToAttachment({ content, datetime, subject }: Image): MessageAttachment {
    const attachment = new MessageAttachment();
    if (!content) return attachment;
    const [, type = ''] = /^data:image\/(\w+);/.exec(content) ?? [];
    return Object.assign(attachment, {
      datetime,
      name: subject,
      contentType: pictureTypes.includes(type) ? `IMAGE_${type.toUpperCase()}` : 'PDF',
      data: content.slice(content.indexOf(',') + 1),
    });
  },

  /** Returns the line with the keyword for document scanners, or an empty text. */
  getDocScannerKeywordLine(text?: string | null): string {
    const lines = (text ?? '').split('\n').map((line) => line.trim());
    const found = lines.find((line) => line.startsWith(KEYWORD));
    return found ? `${found}\n` : '';
  },

  /** Quotes a message, so that it can be added below the reply. */
  formatPreviousMessage(text?: string | null): string {
    return text ? `\n\n> ${text.replace(/\r?\n/g, '\n> ')}` : '';
  },

  /** Inserts a scan into the focused field. */
  scanDone({ data }: { data?: string }): void {
    const field = document.activeElement;
    const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
    if (!data || !isField) return;
    const { selectionStart, selectionEnd, value } = field;
    // Fields for numbers have no caret.
    if (selectionStart === null) field.value = value + data;
    else field.setRangeText(data, selectionStart, selectionEnd ?? selectionStart, 'end');
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
  },
} satisfies ThisType<MessengerVm>;
