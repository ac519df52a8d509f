import { type DateTime, moment } from '../core/date';
import { Service } from '../core/dependencyInjection';
import type { OneOrMore } from '../core/oneOrMore';
import { MdRecordManager } from './mdRecordManager';

/** Only who asks for a type knows what else its records hold. */
export interface AnonymousRecord extends Record<string, unknown> {
  id: string;
}

/** Null where the back-end has nothing. */
export type AnonymousAnswers = Record<string, { data: AnonymousRecord[] | null; requestTime?: DateTime }>;

/** Master data that only some companies have. The settings name its types. */
@Service()
export class MdAnonymous extends MdRecordManager<AnonymousRecord> {
  constructor() {
    super(({ id }) => id);
  }

  /** In the order of the ids; without them, all records of the type. */
  getAnonymousMasterData(type: string, ids?: OneOrMore<string> | null): AnonymousRecord[] {
    return this.records.find(type, ids);
  }

  /**
   * Asks for what is new.
   *
   * @param full asks for everything. What is there stays until the answer has come.
   */
  async checkForUpdate(types: string[] = [], full = false): Promise<void> {
    if (full) await Promise.all(types.map((type) => this.model.expireAnonymousMasterData(type)));
    const times = types.map((type) => this.model.loadLastAnonymousMasterDataUpdateDateTime(type));
    const lastTimes = (await Promise.all(times)).map((time) => time?.toISOString() ?? null);
    await this.model.requestAnonymousUpdate(types, lastTimes);
  }

  /** @param completeTypes the back-end has no other records of these */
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
