import { Service } from '../../core/dependencyInjection';
import type { Sql } from '../repository/sql';
import { deleteWebserviceDataSql, saveWebserviceDataSql } from '../repository/webserviceQueueData';
import type { QueueModel } from './webserviceQueue';

/**
 * Values that a task keeps for later tasks, such as the back-end's ids of consignments that were made on the device.
 * They can be read at once, and are stored in the transaction that deletes their task. If the device is too full for
 * that, the next transaction stores them.
 */
@Service()
export class QueueValues {
  private model!: Pick<QueueModel, 'getRepository'>;
  private readonly values = new Map<string, unknown>();
  /** Names of values that were changed and are not stored yet. */
  private readonly unstored = new Set<string>();
  private hasMessageNumbers = false;

  /** @param values the stored values, without the numbers of messages */
  initialize(model: Pick<QueueModel, 'getRepository'>, values: Record<string, unknown>): void {
    this.model = model;
    this.setValues(values);
  }

  getData(name: string): unknown {
    return this.values.get(name);
  }

  getDataKeys(): string[] {
    return [...this.values.keys()];
  }

  keep(values: Record<string, unknown>): void {
    this.setValues(values);
    for (const name of Object.keys(values)) this.unstored.add(name);
  }

  forget(names: readonly string[]): void {
    for (const name of names) if (this.values.delete(name)) this.unstored.add(name);
  }

  /** Keeps values that do not come from a task, and stores them at once. */
  async setData(values: Record<string, unknown>): Promise<void> {
    this.keep(values);
    await this.store();
  }

  async removeData(names: readonly string[]): Promise<void> {
    this.forget(names);
    // The rows are deleted even if the names are not in `values`, because the numbers of messages may not have been
    // read yet.
    await this.model.getRepository().deleteWebserviceData(names);
  }

  async store(): Promise<void> {
    if (this.unstored.size > 0) await this.writeWith([]);
  }

  /** Writes the statements and all values that are not stored yet in one transaction. */
  async writeWith(
    statements: readonly Sql[],
    write: (all: Sql[]) => Promise<unknown> = (all) => this.model.getRepository().write(all),
  ): Promise<void> {
    const names = [...this.unstored];
    const changes = names.map((name) =>
      this.values.has(name)
        ? saveWebserviceDataSql(name, this.values.get(name))
        : deleteWebserviceDataSql(name),
    );
    this.unstored.clear();
    try {
      // The statements come first: on a full device, a deleted task makes room for the values.
      await write([...statements, ...changes]);
    } catch (error) {
      for (const name of names) this.unstored.add(name);
      throw error;
    }
  }

  /**
   * Reads the back-end's numbers of the driver's messages. This is done before the first request is sent, not at the
   * start of the app, because a device has hundreds of them after a year.
   */
  async readMessageNumbers(): Promise<void> {
    if (this.hasMessageNumbers) return;
    this.setValues(await this.model.getRepository().loadMessageNumbers());
    this.hasMessageNumbers = true;
  }

  private setValues(values: Record<string, unknown>): void {
    for (const [name, value] of Object.entries(values)) this.values.set(name, value);
  }
}
