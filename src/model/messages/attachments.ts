import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { File } from '../../device/file';
import type { MessageAttachment } from '../data/messageAttachment';

const FOLDER = 'attachments';
/** A folder in which other apps have saved attachments. */
const PUBLIC_FOLDER = 'Download/QorE/attachments';

/** Saves the attachments of messages as files, so that other apps can show them. */
@Service()
export class Attachments {
  @Inject(() => File) private readonly file!: File;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Returns the address of the file, or null if there is no folder for it. */
  async saveAttachment(attachment: MessageAttachment): Promise<string | null> {
    const time = attachment.datetime.isValid() ? attachment.datetime : moment();
    const name = `${time.format('YYYYMMDD-HHmmss')}_${attachment.name.replace(/[\\/]/g, '_')}`;
    const uri = this.file.getDataUri(`${FOLDER}/${name}`);
    if (!uri) return null;
    await this.file.writeFile(uri, attachment.toUint8Array());
    return uri;
  }

  async deleteOldAttachments(minutes: number): Promise<void> {
    if (!this.file.getDataUri()) return;
    const oldest = Date.now() - minutes * 60_000;
    for (const folder of this.getAttachmentFolders()) {
      // Errors are ignored, because usually the folder does not exist.
      const entries = await this.file.readDirectory(folder).catch(() => []);
      const old = entries.filter(({ mtime = oldest }) => mtime < oldest);
      await Promise.all(old.map(({ name }) => this.file.deleteFile(`${folder}/${name}`)));
    }
  }

  getAttachmentFolders(): string[] {
    const folders = [this.file.getDataUri(FOLDER), this.file.getPublicUri(PUBLIC_FOLDER)];
    return folders.filter((folder) => folder !== undefined);
  }
}
