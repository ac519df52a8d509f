import { Container } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { MdSettingsManager } from './mdSettingsManager';

/**
 * Large master data, which the first page seldom needs. They are read after that page is shown, or earlier if a caller
 * needs them.
 */
export abstract class MdLargeData<Data> extends MdSettingsManager {
  private data?: Data;

  /**
   * Reads the data after the first page is shown, even if nobody needs them yet. If a later configuration cannot be
   * read, the app can then go on with these data.
   */
  protected override readFirst(): void {
    Container.get(FirstPage).afterwards(() => this.getContent());
  }

  protected getContent(): Data {
    if (!this.data) this.tryUpdate();
    // If the configuration cannot be read, drivers get the app's own data.
    this.data ??= this.read(this.mdSettings.getDefaultMasterData(this.getType()));
    return this.data;
  }

  protected setContent(data: Data): void {
    this.data = data;
  }

  protected update(): void {
    const { mdSettings } = this;
    const type = this.getType();
    this.setContent(
      this.read(mdSettings.getMasterData(type, 'json') ?? mdSettings.getDefaultMasterData(type)),
    );
  }

  private read(stored: unknown): Data {
    if (stored !== null && !Array.isArray(stored))
      throw new TypeError(`masterData.${this.getType()} is no list`);
    return this.toContent(stored ?? []);
  }

  /** Returns the name of the data in the settings, below "masterData". */
  protected abstract getType(): string;

  protected abstract toContent(stored: unknown[]): Data;
}
