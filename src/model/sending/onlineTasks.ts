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
/** Name of the stored time (ISO 8601) at which a request was last postponed for a day, after too many refusals. */
const LAST_REFUSAL = 'lastRefusedOnlineTask';
/**
 * An attempt that takes longer than this is stuck, because something on the device does not answer. Even the upload of
 * a whole log takes less time.
 */
const ATTEMPT_TIMEOUT = 10 * 60_000;

/** A request that is repeated until it succeeds. */
export class OnlineTaskTableEntry {
  tries = 0;
  /**
   * Counts how often there was something new to fetch. An attempt that began earlier may have missed it, so its success
   * does not end the request.
   */
  newDataCount = 0;
  /** When the request is tried again after too many refusals, by `elapsedTime`. */
  pausedUntil = 0;
  /**
   * Whether the last attempt got no answer. The request may be too large for the network, so others are tried first.
   */
  isUnanswered = false;
  /** Whether an attempt has been running for longer than ATTEMPT_TIMEOUT. */
  isStuck = false;
  private attempt?: Promise<unknown>;

  constructor(
    readonly dbId: number,
    readonly category: OnlineTaskCategory,
    readonly priority: OnlineTaskPriority,
    readonly parameters?: object,
  ) {}

  /**
   * The running attempt. A run waits for it instead of starting a second one. The promise must not resolve before this
   * entry is removed, because otherwise the request would be sent again.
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

/**
 * Which earlier requests of the same category a request replaces: all of them (true), none (false), or those whose
 * parameters the function accepts.
 */
type Replace<Parameters> = boolean | ((earlier: Parameters) => boolean);

interface RepeatOptions<Parameters> {
  replace?: Replace<Parameters>;
  priority?: OnlineTaskPriority;
  /** Written in the same transaction as the request. */
  statements?: readonly Sql[];
  /** Whether there is something new to fetch. A running attempt may have missed it, so another one follows. */
  hasNewData?: boolean;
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

  /** Sets what is done for each category. Must be called before `initialize`. */
  setRules(rules: OnlineTaskRules): void {
    this.rules = rules;
  }

  async initialize(): Promise<void> {
    for (const { dbId, category, priority, parameters, tries } of await this.repository.loadOnlineTasks()) {
      const entry = new OnlineTaskTableEntry(dbId, category, priority, parameters);
      entry.tries = tries;
      this.entries.push(entry);
    }
    const paused = this.entries.filter(({ category, tries }) => {
      const { limit } = this.rules[category] ?? {};
      return limit && !limit.onGivenUp && tries > limit.tries;
    });
    if (paused.length === 0) return;
    const last = Date.parse((await this.repository.loadPersistantData(LAST_REFUSAL)) ?? '');
    // If this time is in the future, the clock was wrong when it was stored. The pause then still ends after a day at
    // most.
    const rest = DAY - Math.abs(Date.now() - last);
    for (const entry of paused) entry.pausedUntil = elapsedTime() + (rest || 0);
  }

  /**
   * Records a request before its first attempt. Returns its entry, or the entry of an equal request.
   *
   * @param replace which earlier requests it replaces
   * @param statements are written in the same transaction
   * @param hasNewData whether there is something new to fetch: an equal request is then repeated even if its running
   * attempt succeeds
   */
  async set<Parameters extends object>(
    category: OnlineTaskCategory,
    replace: Replace<Parameters>,
    parameters?: Parameters,
    priority = OnlineTaskPriority.PRIORITY_NORMAL,
    statements: readonly Sql[] = [],
    hasNewData = false,
  ): Promise<OnlineTaskTableEntry> {
    if (this.lastOnlineState) this.restartTimer();
    const isEqual = (entry: OnlineTaskTableEntry) =>
      entry.category === category &&
      entry.priority === priority &&
      asText(entry.parameters) === asText(parameters);
    const known = this.entries.find(isEqual);
    if (known) {
      if (hasNewData) known.newDataCount++;
      this.log('set', `deduplicated; category=${category}`);
      if (statements.length > 0) await this.repository.write(...statements);
      return known;
    }
    // Stored before the replaced requests are deleted, so that a killed app still has one of them.
    const dbId = await this.repository.saveOnlineTask(category, priority, parameters, statements);
    const entry = new OnlineTaskTableEntry(dbId, category, priority, parameters);
    if (replace) {
      const isCovered = ({ parameters = {} }: OnlineTaskTableEntry) =>
        replace === true || replace(parameters as Parameters);
      const replaced = this.takeOut(
        (earlier) => earlier.category === category && earlier.dbId < dbId && isCovered(earlier),
      );
      // The new request may be a refused one with some more data. So it gets the number of attempts and the pause of
      // the request that it replaces.
      for (const { tries, pausedUntil } of replaced) Object.assign(entry, { tries, pausedUntil });
      this.deleteRows(replaced).catch(ignoreError);
    }
    this.entries = [...this.entries, entry].sort((a, b) => b.priority - a.priority || a.dbId - b.dbId);
    this.log('set', `category=${category}`);
    return entry;
  }

  /**
   * Records a request, so that it is repeated until it succeeds, and makes the first attempt. Resolves or rejects as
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

  /** Resolves when the request is recorded. `result` is the promise of the first attempt. */
  async recordAndTry<T, Parameters extends object>(
    category: OnlineTaskCategory,
    parameters: Parameters | undefined,
    attempt: () => Promise<T>,
    { replace = false, priority, statements, hasNewData }: RepeatOptions<Parameters> = {},
  ): Promise<{ result: Promise<T> }> {
    const entry = await this.set(category, replace, parameters, priority, statements, hasNewData);
    const tryAndRemove = async (): Promise<T> => {
      const { newDataCount } = entry;
      const value = await attempt();
      if (entry.newDataCount === newDataCount) await this.end(entry, replace !== true);
      return value;
    };
    // If an equal request is already running, its result is used. If there is something new to fetch, another attempt
    // follows it.
    const inFlight = entry.promise as Promise<T> | undefined;
    const result = hasNewData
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
   * Deletes a request that has succeeded. If it was sent twice, the second call does nothing: another request may have
   * the same row id by then.
   *
   * @param isSingle deletes this request alone; otherwise also the earlier ones of its category, which it includes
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

  /**
   * Sends all requests that are due. Resolves when none is left or the device is offline. Rejects if one has failed.
   */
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

  /**
   * Sends all requests that are due. A request that fails waits for the next run, and the others are still sent. The
   * run ends early only if all others would fail as well.
   */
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
      (entry) => !failures.has(entry) && !entry.isStuck && entry.pausedUntil <= now,
    );
    return open.find(({ isUnanswered }) => !isUnanswered) ?? open[0];
  }

  /** Waits for an attempt, but not for ever: if a plugin does not answer, the other requests are still sent. */
  private async waitFor(entry: OnlineTaskTableEntry, attempt: Promise<unknown>): Promise<void> {
    entry.isStuck = await waitAtMost(
      ATTEMPT_TIMEOUT,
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

    const { newDataCount } = entry;
    try {
      await whileBusy(false, () => rule.attempt(parameters));
    } catch (error) {
      if (!this.countFailure(entry, rule, error)) throw error;
      return this.remove(dbId);
    }
    return entry.newDataCount === newDataCount ? this.end(entry, !!rule.isSingle) : undefined;
  }

  /**
   * Counts a failed attempt. After too many, pauses the request for a day, or gives it up if its category allows that.
   *
   * @returns whether the request is given up, so that it can be deleted
   */
  private countFailure(entry: OnlineTaskTableEntry, { limit }: OnlineTaskRule, error: unknown): boolean {
    // If the request was cleared meanwhile, another one may have its row id.
    if (!limit?.counts(error) || !this.entries.includes(entry)) return false;
    entry.tries++;
    this.saveTries(entry).catch(ignoreError);
    if (entry.tries <= limit.tries) return false;
    if (!limit.onGivenUp) {
      entry.pausedUntil = elapsedTime() + DAY;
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
