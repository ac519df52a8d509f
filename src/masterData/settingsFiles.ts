import type { File } from '../device/file';
import { isSettingsTree, type SettingsTree } from './settingsTree';

const NAME = 'settings.json';
/** The twin: a copy of the settings file that was applied last. */
const TWIN = `${NAME}.installed`;
/** A folder that outlives the app. Copies of its files configure other devices. */
const PUBLIC_FOLDER = 'Download/QorE/masterData/';

export interface SettingsFile {
  config: SettingsTree;
  text: string;
}

/** The settings file in the app's folder. To configure a device, another program may put a new file there. */
export class SettingsFiles {
  /**
   * The running write of a new settings file. `readNew` waits for it: until it has ended, the file differs from its
   * twin, as if another program had put the file there.
   */
  private saving?: Promise<void>;

  constructor(
    private readonly file: File,
    /** Whether there is a public copy of the settings file. Only managed devices have one. */
    private readonly hasPublicCopy: () => boolean,
  ) {}

  /** Returns the settings file if it is new, or if no configuration is stored. */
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

  /** Copies the file to its twin, after its configuration was stored. `readNew` then no longer returns the file. */
  async markApplied({ text }: SettingsFile): Promise<void> {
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
    // If the file could not be written, the twin must not change either: otherwise, the old file would look new at the
    // next start.
    if (await this.write(uri, text)) await this.write(this.file.getDataUri(TWIN), text);
    if (!this.hasPublicCopy()) return;
    await this.write(this.file.getPublicUri(PUBLIC_FOLDER + NAME), text);
    // Without a twin, another device that gets the public copy applies it as a new file.
    await this.delete(this.file.getPublicUri(PUBLIC_FOLDER + TWIN));
  }

  /** Deletes the settings file and its public copy, but not the twin. */
  async deleteAll(): Promise<void> {
    await this.delete(this.file.getDataUri(NAME));
    if (this.hasPublicCopy()) await this.delete(this.file.getPublicUri(PUBLIC_FOLDER + NAME));
  }

  // The app works without settings files, so errors are ignored and count as a missing file.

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
