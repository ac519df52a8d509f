import type { File } from '../device/file';
import { isSettingsTree, type SettingsTree } from './settingsTree';

const NAME = 'settings.json';
/** Holds the text of the settings file that was taken over last. */
const TWIN = `${NAME}.installed`;
/** Outlives the app; other devices get their settings from copies of it. */
const PUBLIC_FOLDER = 'Download/QorE/masterData/';

export interface SettingsFile {
  config: SettingsTree;
  text: string;
}

/** The settings file in the app's folder. It may be put there from outside to configure a device. */
export class SettingsFiles {
  /** Until it ends, the new file stands beside the old twin and looks as if it came from outside. */
  private saving?: Promise<void>;

  constructor(
    private readonly file: File,
    /** The public copy is kept only on managed devices. */
    private readonly hasPublicCopy: () => boolean,
  ) {}

  /** The file's configuration, unless it was taken over before and something is stored. */
  async readNew(isNothingStored: boolean): Promise<SettingsFile | undefined> {
    const uri = this.file.getDataUri(NAME);
    const twinUri = this.file.getDataUri(TWIN);
    if (!uri || !twinUri) return undefined;
    if (this.hasPublicCopy() && !(await this.file.fileExists(uri))) {
      await this.copyFromPublic(NAME, uri);
      await this.copyFromPublic(TWIN, twinUri);
    }
    await this.saving;
    const [text, twinText] = await Promise.all([this.read(uri), this.read(twinUri)]);
    if (!text || (!isNothingStored && text === twinText)) return undefined;
    try {
      const config = JSON.parse(text);
      return isSettingsTree(config) ? { config, text } : undefined;
    } catch {
      return undefined;
    }
  }

  /** Remembers a file whose configuration is stored now. */
  async markTakenOver({ text }: SettingsFile): Promise<void> {
    await this.write(this.file.getDataUri(TWIN), text);
  }

  save(config: SettingsTree): Promise<void> {
    this.saving = this.writeAll(config);
    return this.saving;
  }

  private async writeAll(config: SettingsTree): Promise<void> {
    const uri = this.file.getDataUri(NAME);
    if (!uri) return;
    const text = JSON.stringify(config);
    // An old file beside a new twin would be taken over at the next start.
    if (await this.write(uri, text)) await this.write(this.file.getDataUri(TWIN), text);
    if (!this.hasPublicCopy()) return;
    await this.write(this.file.getPublicUri(PUBLIC_FOLDER + NAME), text);
    // Without its twin the copy counts as new for the device that finds it.
    await this.delete(this.file.getPublicUri(PUBLIC_FOLDER + TWIN));
  }

  /** The twin stays. */
  async deleteAll(): Promise<void> {
    await this.delete(this.file.getDataUri(NAME));
    if (this.hasPublicCopy()) await this.delete(this.file.getPublicUri(PUBLIC_FOLDER + NAME));
  }

  // The settings work without their files: each failure counts as an absent file.

  private read(uri: string): Promise<string | undefined> {
    return this.file.readFile(uri).catch(() => undefined);
  }

  private async write(uri: string | undefined, text: string): Promise<boolean> {
    if (!uri) return false;
    return this.file.writeFile(uri, text).then(
      () => true,
      () => false,
    );
  }

  private async delete(uri: string | undefined): Promise<void> {
    if (uri) await this.file.deleteFile(uri).catch(() => {});
  }

  private async copyFromPublic(name: string, target: string): Promise<void> {
    const source = this.file.getPublicUri(PUBLIC_FOLDER + name);
    if (source) await this.file.copyFile(source, target).catch(() => {});
  }
}
