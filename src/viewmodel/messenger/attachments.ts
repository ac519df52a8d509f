/*
 * Hands attachments to the browser or the device and turns the active message into speech. Saving
 * and printing are two steps that share the path and MIME type kept on the view model, so a save
 * has to come first. Opening takes its own way and leaves those two values alone.
 */
import type { OpaqueRecord } from '../../../platform/plugins';
import type { MessageAttachment } from '../../model/data/messageAttachment';
import type { MessengerVm } from '../messengerVm';

/** Offers a file as a download in the browser. */
function offerDownload(attachment: MessageAttachment): void {
  const content = new Blob([attachment.toUint8Array()], { type: attachment.getMimeType() });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = attachment.name;
  link.click();
  // The object URL holds the content in memory until it is revoked.
  URL.revokeObjectURL(link.href);
}

/** Saves, opens and prints attachments, and reads messages aloud. */
export const attachments = {
  async saveAttachment(attachment: MessageAttachment): Promise<void> {
    const path = await this.model.saveAttachment(attachment);
    // Without a path, both fields keep their earlier values, so they still describe one and the
    // same file.
    if (!path) return;
    this.attachmentPath = path;
    this.attachmentMimeType = attachment.getMimeType();
  },

  /** Prints the attachment that was saved last, if it is a PDF file. */
  async printAttachment(): Promise<void> {
    if (this.attachmentMimeType === 'application/pdf') await this.printer.print(this.attachmentPath);
  },

  onPrinterStatusChanged({ state, stateText, label, printerId }: OpaqueRecord): void {
    this.printerStatusObject({ state, text: stateText, label, printerId });
  },

  async saveAndOpenAttachment(attachment: MessageAttachment): Promise<void> {
    // Only the "ENTERPRISE" type stores the file and launches an application for it; the others
    // get a download.
    if (this.app.type !== 'ENTERPRISE') {
      offerDownload(attachment);
      return;
    }
    const path = await this.model.saveAttachment(attachment);
    if (path) this.baseVm.software.launchApplicationByUri(path, attachment.getMimeType());
  },

  /** Reads aloud the parts of the active message that the settings select. */
  async speechOuput(): Promise<void> {
    const message = this.activeData();
    if (!message) return;
    const settings = this.mdSettings.getSettings('core.messenger.speechOutput');
    const parts: [isWanted: boolean, caption: string, text: string][] = [
      [settings.sender, 'sender', message.sender.user],
      [settings.subject, 'subject', message.subject],
      [settings.text, 'textBody', message.msgText],
    ];
    // With only the subject selected and "Delay" as its text, this gives the translated caption,
    // then ": Delay" and two line breaks. With nothing selected, the text is empty and nothing is
    // spoken.
    const text = parts
      .filter(([isWanted]) => isWanted)
      .map(([, caption, part]) => `${this.baseVm.i18nTranslate(`messengerView.${caption}`)}: ${part}\n\n`)
      .join('');
    if (text) await this.baseVm.speak(text);
  },
} satisfies ThisType<MessengerVm>;
