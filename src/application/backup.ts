/*
 * Keeps data as JSON in a private file and, while the agent is installed, in a public copy too.
 * Loading reads the private file and fetches the copy only if that file is missing. What was last
 * written or loaded stays in memory for getData.
 */
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { parseOr } from '../core/json';
import { File } from '../device/file';
import { Mdm } from '../device/mdm';

const FILE_NAME = 'backup.json';
const PUBLIC_PATH = 'Download/backup.json';

/**
 * A small file from which the device can be set up again after its data were lost. If the agent is installed, a public
 * copy of the file survives a reinstallation of the app.
 */
@Service()
export class BackupManager {
  @Inject(() => File) private readonly file!: File;
  @Inject(() => Mdm) private readonly mdm!: Mdm;
  @Inject(() => ErrorHandler) private readonly errorHandler!: ErrorHandler;

  private data?: unknown;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  getData(): unknown {
    return this.data;
  }

  async loadFile(): Promise<unknown> {
    const uri = this.file.getDataUri(FILE_NAME);
    if (!uri) return null;
    // Reset first, so that a failed copy or read returns null and not the data of an earlier call.
    this.data = null;
    try {
      const publicUri = this.getPublicUri();
      if (publicUri && !(await this.file.fileExists(uri))) await this.file.copyFile(publicUri, uri);
      this.data = parseOr<unknown>(await this.file.readFile(uri, 'text'), null);
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
    }
    return this.data;
  }

  async writeFile(data: unknown): Promise<void> {
    this.data = data;
    const uri = this.file.getDataUri(FILE_NAME);
    if (!uri) return;
    const text = JSON.stringify(data);
    await this.file.writeFile(uri, text);
    const publicUri = this.getPublicUri();
    // Not awaited: the caller's result depends on the private file alone, and a failed copy is
    // just reported.
    if (publicUri)
      this.file.writeFile(publicUri, text).catch((error) => this.errorHandler.notifyError(error));
  }

  async deleteFile(): Promise<void> {
    // Each failure is caught separately, so the second file is still deleted if the first one
    // fails.
    for (const uri of [this.file.getDataUri(FILE_NAME), this.getPublicUri()])
      if (uri) await this.file.deleteFile(uri).catch((error) => this.errorHandler.notifyError(error));
  }

  private getPublicUri(): string | undefined {
    return this.mdm.isInstalled() ? this.file.getPublicUri(PUBLIC_PATH) : undefined;
  }
}
