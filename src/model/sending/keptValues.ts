import { Service } from '../../core/dependencyInjection';
import type { Sql } from '../repository/sql';
import { deletionOfWebserviceData, storageOfWebserviceData } from '../repository/webserviceQueueData';
import type { QueueModel } from './webserviceQueue';

/**
 * What tasks keep for later ones, such as the back-end's ids of what was made on the device. It counts at once, and is
 * stored in one transaction with the end of the task that has brought it. What a full storage refuses goes with the next.
 */
@Service()
export class KeptValues {
  private model!: Pick<QueueModel, 'getRepository'>;
  private readonly values = new Map<string, unknown>();
  /** Names of which the database does not know yet. */
  private readonly unstored = new Set<string>();
  private hasMessageNumbers = false;

  /** @param values of earlier runs, but for the numbers of messages */
  initialize(model: Pick<QueueModel, 'getRepository'>, values: Record<string, unknown>): void {
    this.model = model;
    this.take(values);
  }

  getData(name: string): unknown {
    return this.values.get(name);
  }

  getDataKeys(): string[] {
    return [...this.values.keys()];
  }

  keep(values: Record<string, unknown>): void {
    this.take(values);
    for (const name of Object.keys(values)) this.unstored.add(name);
  }

  forget(names: readonly string[]): void {
    for (const name of names) if (this.values.delete(name)) this.unstored.add(name);
  }

  /** For values that no task brings. */
  async setData(values: Record<string, unknown>): Promise<void> {
    this.keep(values);
    await this.store();
  }

  async removeData(names: readonly string[]): Promise<void> {
    this.forget(names);
    // Also those that only the database has.
    await this.model.getRepository().deleteWebserviceData(names);
  }

  async store(): Promise<void> {
    if (this.unstored.size > 0) await this.writeWith([]);
  }

  /** Writes the statements, and in the same transaction what was kept. */
  async writeWith(
    statements: readonly Sql[],
    write: (all: Sql[]) => Promise<unknown> = (all) => this.model.getRepository().write(all),
  ): Promise<void> {
    const names = [...this.unstored];
    const changes = names.map((name) =>
      this.values.has(name)
        ? storageOfWebserviceData(name, this.values.get(name))
        : deletionOfWebserviceData(name),
    );
    this.unstored.clear();
    try {
      // What is deleted makes room for what is added.
      await write([...statements, ...changes]);
    } catch (error) {
      for (const name of names) this.unstored.add(name);
      throw error;
    }
  }

  /** There are hundreds after a year, and only tasks need them: the start of the app does without. */
  async readMessageNumbers(): Promise<void> {
    if (this.hasMessageNumbers) return;
    this.take(await this.model.getRepository().loadMessageNumbers());
    this.hasMessageNumbers = true;
  }

  private take(values: Record<string, unknown>): void {
    for (const [name, value] of Object.entries(values)) this.values.set(name, value);
  }
}
