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
    this.data ??= this.toContent(null);
    return this.data;
  }

  protected setContent(data: Data): void {
    this.data = data;
  }

  protected update(): void {
    this.setContent(this.toContent(this.mdSettings.getMasterData(this.getType(), 'json')));
  }

  /** The name in the master data. */
  protected abstract getType(): string;

  /** @param stored null when there is none, or when it cannot be read */
  protected abstract toContent(stored: unknown): Data;
}
