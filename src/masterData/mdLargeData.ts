import { Container } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { MdSettingsManager } from './mdSettingsManager';

/** Data that takes a while to read, and that the first page seldom needs: it is read when somebody asks for it. */
export abstract class MdLargeData<Data> extends MdSettingsManager {
  private data?: Data;

  /** The start does not wait for it. A later change that cannot be read finds the data there. */
  protected override readFirst(): void {
    Container.get(FirstPage).afterwards(() => this.getContent());
  }

  protected getContent(): Data {
    if (!this.data) this.tryUpdate();
    // No mistake in a configuration is to leave drivers without anything.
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

  /** The name in the master data. */
  protected abstract getType(): string;

  protected abstract toContent(stored: unknown[]): Data;
}
