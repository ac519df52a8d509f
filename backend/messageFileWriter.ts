/*
 * Turns each message into one line of a text file per day, after saving its attachments, so that
 * the line can list their file names.
 */
import { appendFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { HostMessage } from './mailbox';
import { savePictures, toFileName } from './pictures';

/** Writes the messages of drivers into a readable file, with their pictures next to it. */
export class MessageFileWriter {
  constructor(
    private readonly folder: string,
    private readonly log: (line: string) => void,
  ) {}

  async write({ MessageId, MessageData }: HostMessage): Promise<void> {
    const { DateTime, Subject, Message, AttachmentList = [], Origin } = MessageData;
    const date = new Date(DateTime);
    // The Swedish format gives year, month and day with hyphens, in local time like the clock time
    // below.
    const day = date.toLocaleDateString('sv');
    const name = toFileName(`${day}_message_${MessageId}`);
    const { files } = await savePictures(AttachmentList, this.folder, name);
    const text = [Subject, Message, ...files].filter(Boolean).join(', ');
    const line = `${date.toTimeString().slice(0, 8)} Device ${Origin?.DeviceId ?? ''}: ${text}`;
    // `appendFile` creates the file but not the folder; `savePictures` has done that, even without
    // attachments.
    await appendFile(join(this.folder, `${day}_messages.txt`), `${line}\n`);
    this.log(`Message, ${line}`);
  }
}
