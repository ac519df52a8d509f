import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import { waitAtMost } from '../../core/waitAtMost';
import { whileBusy } from '../../core/whileBusy';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { type OnlineTaskCategory, OnlineTaskPriority, type OnlineTaskRule } from '../onlineTaskCategory';
import { Repository } from '../repository/repository';
import type { Sql } from '../repository/sql';
import { failsForAll } from './requestFailure';

const RETRY_TIME = 150_000;
const DAY = 24 * 60 * 60_000;
/** Under this name stands when a request was last refused that had been refused often enough. ISO 8601. */
const LAST_REFUSAL = 'lastRefusedOnlineTask';
/** Uploads of the whole log take a while. After that, something on the device does not answer. */
const LONGEST_ATTEMPT = 10 * 60_000;

/** A request that waits for success. */
export class OnlineTaskTableEntry {
  tries = 0;
  /** How often there has been something new since. An attempt from before may not bring it, and does not end this. */
  news = 0;
  /** By `elapsedTime`: until then it has been refused often enough. */
  restsUntil = 0;
  /** Nobody has answered it. It can be too large for the network, which others are not. */
  isUnanswered = false;
  /** An attempt has not ended for very long. */
  isStuck = false;
  private attempt?: Promise<unknown>;

  constructor(
    readonly dbId: number,
    readonly category: OnlineTaskCategory,
    readonly priority: OnlineTaskPriority,
    readonly parameters?: object,
  ) {}

  /**
   * The attempt in flight: a run waits for it instead of making a second one. It covers the request and the removal of
   * this entry; ending before that, it would be sent again.
   */
  get promise(): Promise<unknown> | undefined {
    return this.attempt;
  }

  set promise(attempt: Promise<unknown> | undefined) {
    this.attempt = attempt;
    const clear = () => {
      if (this.attempt === attempt) this.attempt = undefined;
    };
    attempt?.then(clear, clear);
  }
}

/** Whether a request covers earlier ones of its category: all, or those with such parameters. */
type Replace<Parameters> = boolean | ((earlier: Parameters) => boolean);

interface RepeatOptions<Parameters> {
  replace?: Replace<Parameters>;
  priority?: OnlineTaskPriority;
  /** Written together with the record of the request. */
  statements?: readonly Sql[];
  /** There is something new to fetch: an attempt in flight may have been answered before, and another one follows it. */
  isNews?: boolean;
}

const asText = (parameters?: object) => (parameters ? JSON.stringify(parameters) : '');

type OnlineTaskRules = { [category: number]: OnlineTaskRule | undefined };

/** Repeats requests, one at a time and the most urgent first, while the device is online. */
@Service()
export class OnlineTasks {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  /** Whether the back-end could be reached, as far as the device knows. */
  lastOnlineState = false;
  private rules: OnlineTaskRules = {};
  private entries: OnlineTaskTableEntry[] = [];
  private activeRun?: Promise<void>;
  private retryTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** What is done for each category. Before anybody records a request. */
  setRules(rules: OnlineTaskRules): void {
    this.rules = rules;
  }

  async initialize(): Promise<void> {
    for (const { dbId, category, priority, parameters, tries } of await this.repository.loadOnlineTasks()) {
      const entry = new OnlineTaskTableEntry(dbId, category, priority, parameters);
      entry.tries = tries;
      this.entries.push(entry);
    }
    const resting = this.entries.filter(({ category, tries }) => {
      const { limit } = this.rules[category] ?? {};
      return limit && !limit.onGivenUp && tries > limit.tries;
    });
    if (resting.length === 0) return;
    const last = Date.parse((await this.repository.loadPersistantData(LAST_REFUSAL)) ?? '');
    // A time of the future is from when the clock was wrong.
    const rest = DAY - Math.abs(Date.now() - last);
    for (const entry of resting) entry.restsUntil = elapsedTime() + (rest || 0);
  }

  /**
   * Records a request before its first attempt, and gives its entry or the one that it equals.
   *
   * @param replace takes the place of what it covers
   * @param statements are written in the same transaction
   * @param isNews an attempt that is in flight does not end it
   */
  async set<Parameters extends object>(
    category: OnlineTaskCategory,
    replace: Replace<Parameters>,
    parameters?: Parameters,
    priority = OnlineTaskPriority.PRIORITY_NORMAL,
    statements: readonly Sql[] = [],
    isNews = false,
  ): Promise<OnlineTaskTableEntry> {
    if (this.lastOnlineState) this.restartTimer();
    const isEqual = (entry: OnlineTaskTableEntry) =>
      entry.category === category &&
      entry.priority === priority &&
      asText(entry.parameters) === asText(parameters);
    const known = this.entries.find(isEqual);
    if (known) {
      if (isNews) known.news++;
      this.log('set', `deduplicated; category=${category}`);
      if (statements.length > 0) await this.repository.write(...statements);
      return known;
    }
    // Stored before the others go: an app that ends in between still has a request of this category.
    const dbId = await this.repository.saveOnlineTask(category, priority, parameters, statements);
    const entry = new OnlineTaskTableEntry(dbId, category, priority, parameters);
    if (replace) {
      const isCovered = ({ parameters = {} }: OnlineTaskTableEntry) =>
        replace === true || replace(parameters as Parameters);
      const replaced = this.takeOut(
        (earlier) => earlier.category === category && earlier.dbId < dbId && isCovered(earlier),
      );
      // What was refused often enough rests, also when it has grown.
      for (const { tries, restsUntil } of replaced) Object.assign(entry, { tries, restsUntil });
      this.deleteRows(replaced).catch(ignoreError);
    }
    this.entries = [...this.entries, entry].sort((a, b) => b.priority - a.priority || a.dbId - b.dbId);
    this.log('set', `category=${category}`);
    return entry;
  }

  /**
   * Records a request, so that it is repeated until it succeeds, and makes the first attempt. Gives or fails with what
   * that attempt does.
   */
  async tryUntilDone<T, Parameters extends object>(
    category: OnlineTaskCategory,
    parameters: Parameters | undefined,
    attempt: () => Promise<T>,
    options: RepeatOptions<Parameters> = {},
  ): Promise<T> {
    return (await this.recordAndTry(category, parameters, attempt, options)).result;
  }

  /** Completes when the request is recorded; `result` is that of the first attempt. */
  async recordAndTry<T, Parameters extends object>(
    category: OnlineTaskCategory,
    parameters: Parameters | undefined,
    attempt: () => Promise<T>,
    { replace = false, priority, statements, isNews }: RepeatOptions<Parameters> = {},
  ): Promise<{ result: Promise<T> }> {
    const entry = await this.set(category, replace, parameters, priority, statements, isNews);
    const tryAndRemove = async (): Promise<T> => {
      const { news } = entry;
      const value = await attempt();
      if (entry.news === news) await this.end(entry, replace !== true);
      return value;
    };
    // An equal request may be on its way already.
    const inFlight = entry.promise as Promise<T> | undefined;
    const result = isNews
      ? (inFlight?.then(tryAndRemove, tryAndRemove) ?? tryAndRemove())
      : (inFlight ?? tryAndRemove());
    entry.promise = result;
    return { result };
  }

  async remove(dbId: number): Promise<void> {
    const taken = this.takeOut((entry) => entry.dbId === dbId);
    await this.repository.deleteOnlineTaskById(dbId);
    for (const { category } of taken) this.log('remove', `category=${category}`);
  }

  /**
   * Ends a request that has succeeded. Two may have sent it: when the second one comes, its row can be that of another
   * request.
   *
   * @param isSingle otherwise it covers all earlier ones of its category. A later one has something else to say, and
   * stays.
   */
  async end(entry: OnlineTaskTableEntry, isSingle: boolean): Promise<void> {
    if (!this.entries.includes(entry)) return;
    const { category, dbId } = entry;
    if (isSingle) return this.remove(dbId);
    await this.deleteRows(this.takeOut((other) => other.category === category && other.dbId <= dbId));
    this.log('clear', `category=${category}`);
  }

  async clear(category: OnlineTaskCategory): Promise<void> {
    const taken = this.takeOut((entry) => entry.category === category);
    if (this.entries.length === 0) this.stopTimer();
    if (taken.length > 0) this.log('clear', `category=${category}`);
    await this.repository.deleteOnlineTasks(category);
  }

  async clearAll(): Promise<void> {
    this.entries = [];
    await this.repository.deleteOnlineTasks();
  }

  async saveTries({ dbId, tries }: OnlineTaskTableEntry): Promise<void> {
    await this.repository.setOnlineTaskTriesCount(dbId, tries);
  }

  /** Resolves when nothing is left or the device is offline. */
  run(): Promise<void> {
    if (!this.activeRun) {
      const free = () => {
        this.activeRun = undefined;
      };
      this.activeRun = this.runAll();
      this.activeRun.then(free, free);
    }
    return this.activeRun;
  }

  /** One request that fails waits for the next run and holds up nothing, unless all others would fail as well. */
  private async runAll(): Promise<void> {
    const failures = new Map<OnlineTaskTableEntry, unknown>();
    if (this.entries.length > 0) this.restartTimer();
    for (;;) {
      const entry = this.findNext(failures);
      if (!this.lastOnlineState) this.stopTimer();
      if (!entry || !this.lastOnlineState) break;
      try {
        await this.waitFor(entry, entry.promise ?? this.runEntry(entry));
      } catch (error) {
        entry.isUnanswered = failsForAll(error);
        if (entry.isUnanswered) throw error;
        failures.set(entry, error);
      }
    }
    const [failure] = failures.values();
    if (failure) throw failure;
  }

  private findNext(failures: ReadonlyMap<OnlineTaskTableEntry, unknown>): OnlineTaskTableEntry | undefined {
    const now = elapsedTime();
    const open = this.entries.filter(
      (entry) => !failures.has(entry) && !entry.isStuck && entry.restsUntil <= now,
    );
    return open.find(({ isUnanswered }) => !isUnanswered) ?? open[0];
  }

  /** Others do not wait for an attempt that never ends, as when a plugin does not answer. */
  private async waitFor(entry: OnlineTaskTableEntry, attempt: Promise<unknown>): Promise<void> {
    entry.isStuck = await waitAtMost(
      LONGEST_ATTEMPT,
      attempt.then(() => false),
      true,
    );
    if (!entry.isStuck) return;
    const free = () => {
      entry.isStuck = false;
    };
    attempt.then(free, free);
  }

  private async runEntry(entry: OnlineTaskTableEntry): Promise<void> {
    const { category, dbId, parameters = {} } = entry;
    this.log('run', `category=${category}`);
    this.restartTimer();
    const rule = this.rules[category];
    if (!rule) this.log('run', `category unknown: ${category}`);
    if (!rule || rule.isObsolete?.(parameters)) return this.remove(dbId);

    const { news } = entry;
    try {
      await whileBusy(false, () => rule.attempt(parameters));
    } catch (error) {
      if (!this.isGivenUp(entry, rule, error)) throw error;
      return this.remove(dbId);
    }
    return entry.news === news ? this.end(entry, !!rule.isSingle) : undefined;
  }

  private isGivenUp(entry: OnlineTaskTableEntry, { limit }: OnlineTaskRule, error: unknown): boolean {
    // The row of one that was cleared meanwhile can be that of another request.
    if (!limit?.counts(error) || !this.entries.includes(entry)) return false;
    entry.tries++;
    this.saveTries(entry).catch(ignoreError);
    if (entry.tries <= limit.tries) return false;
    if (!limit.onGivenUp) {
      entry.restsUntil = elapsedTime() + DAY;
      this.repository.savePersistantData(LAST_REFUSAL, new Date().toISOString()).catch(ignoreError);
      return false;
    }
    const text = 'A webservice call for transmitting a file failed too often. File is not uploaded!';
    this.log('run', text, ReportingLevel.CRITICAL);
    limit.onGivenUp(entry.parameters);
    return true;
  }

  private async deleteRows(entries: OnlineTaskTableEntry[]): Promise<void> {
    await Promise.all(entries.map(({ dbId }) => this.repository.deleteOnlineTaskById(dbId)));
  }

  private takeOut(matches: (entry: OnlineTaskTableEntry) => boolean): OnlineTaskTableEntry[] {
    const taken = this.entries.filter(matches);
    this.entries = this.entries.filter((entry) => !taken.includes(entry));
    return taken;
  }

  private restartTimer(): void {
    this.stopTimer();
    this.retryTimer = setTimeout(() => this.run().catch(() => undefined), RETRY_TIME);
  }

  private stopTimer(): void {
    clearTimeout(this.retryTimer);
  }

  private log(functionName: string, text: string, level = ReportingLevel.NORMAL): void {
    this.reporting.report(level, 'communication', 'model/OnlineTasks', functionName, text);
  }
}
