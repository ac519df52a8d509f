import { type DateTime, moment } from '../core/date';
import { Service } from '../core/dependencyInjection';
import type { OneOrMore } from '../core/oneOrMore';
import { MdRecordManager } from './mdRecordManager';

/** A record of anonymous data. Its other members depend on its type. */
export interface AnonymousRecord extends Record<string, unknown> {
  id: string;
}

/** Answers of the back-end by type. `data` is null if the answer has no records. */
export type AnonymousAnswers = Record<string, { data: AnonymousRecord[] | null; requestTime?: DateTime }>;

/** Anonymous master data, which only some companies have. The settings name its types. */
@Service()
export class MdAnonymous extends MdRecordManager<AnonymousRecord> {
  constructor() {
    super(({ id }) => id);
  }

  /** Returns the records with these ids in the same order, or all records of the type if there are no ids. */
  getAnonymousMasterData(type: string, ids?: OneOrMore<string> | null): AnonymousRecord[] {
    return this.records.find(type, ids);
  }

  /**
   * Asks the back-end for new and changed records.
   *
   * @param full asks for all records. The stored ones stay until the answer has come.
   */
  async checkForUpdate(types: string[] = [], full = false): Promise<void> {
    if (full) await Promise.all(types.map((type) => this.model.expireAnonymousMasterData(type)));
    const times = types.map((type) => this.model.loadLastAnonymousMasterDataUpdateDateTime(type));
    const lastTimes = (await Promise.all(times)).map((time) => time?.toISOString() ?? null);
    await this.model.requestAnonymousUpdate(types, lastTimes);
  }

  /**
   * @param completeTypes types with complete answers. Stored records of these types are deleted if the answer lacks
   * them.
   */
  async updateAnonymous(answers: AnonymousAnswers, completeTypes: readonly string[] = []): Promise<void> {
    await this.load();
    for (const [type, { data, requestTime }] of Object.entries(answers)) {
      const isComplete = completeTypes.includes(type);
      if (!data && !isComplete) continue;
      const records = data ?? [];
      await this.model.updateAnonymousMasterData(type, records, requestTime ?? moment(), isComplete);
      this.records.put(type, records, isComplete);
    }
  }

  protected async readStored(): Promise<void> {
    for (const { type, content } of await this.model.loadAnonymousMasterData())
      this.records.put(type, [content]);
  }
}
