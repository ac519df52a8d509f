import type { MasterDataVersion } from '../contracts/model';
import { type DateTime, moment } from '../core/date';
import { ignoreError } from '../core/ignoreError';
import { type LongTimer, startLongTimer } from '../core/longTimer';
import { Signal } from '../core/signal';
import type { MdStorage } from './mdStorage';

/** One kind of master data: its active version, and planned ones. Created by `MdStorage`. */
export class MdElement<T = unknown> {
  /** Dispatched with the content of each version that the element begins to use. */
  readonly updateEvent = new Signal<[content: T]>();
  /** Dispatched when another version has become the active one. */
  readonly activationEvent = new Signal();

  private softwareVersion?: string;
  private version?: string;
  private content?: T;
  private timer?: LongTimer;

  constructor(
    private readonly type: string,
    private readonly storage: MdStorage,
  ) {}

  /**
   * Begins to use the best stored version and returns it, or null if there is none.
   *
   * @param anySoftwareVersion accepts the active version even if it was made for another app version; otherwise, a
   * version for the running app is preferred
   */
  async initialize(anySoftwareVersion = false): Promise<MasterDataVersion | null> {
    const active = await this.storage.loadFromDB(this.type, true, false);
    const isGood = active && (anySoftwareVersion || active.softwareVersion === this.storage.app.version);
    const best = isGood ? active : await this.storage.loadFromDB(this.type, anySoftwareVersion, true);
    const version = best ?? active;
    if (!version) return null;

    this.applyVersion(version.softwareVersion, version.version, version.content as T);
    if (!version.active) {
      await this.storage.setActiveInDB(version.id, this.type);
      this.activationEvent.dispatch();
    }
    await this.planActivation();
    return version;
  }

  getSoftwareVersion(): string | undefined {
    return this.softwareVersion;
  }

  getVersion(): string | undefined {
    return this.version;
  }

  getContent(): T | undefined {
    return this.content;
  }

  /**
   * Stores a version. It becomes active at once unless it was made for another app version or is planned for later.
   */
  async save(
    softwareVersion: string | null | undefined,
    version: string,
    plannedActivation: DateTime | null | undefined,
    content: T,
  ): Promise<void> {
    const now = moment();
    const isForThisApp = !softwareVersion || softwareVersion === this.storage.app.version;
    const isActive = isForThisApp && !plannedActivation?.isAfter(now);
    await this.storage.saveToDB(
      softwareVersion,
      version,
      content,
      plannedActivation ?? null,
      isActive ? now : null,
      isActive,
      this.type,
    );
    if (isActive) {
      this.applyVersion(softwareVersion ?? '', version, content);
      this.activationEvent.dispatch();
    }
    await this.planActivation();
  }

  /**
   * Starts the timer for the next planned version. Called again whenever the clock or the stored versions have changed.
   */
  async planActivation(): Promise<void> {
    this.timer?.cancel();
    const next = await this.storage.getPlannedActivationFromDB(this.type);
    this.timer?.cancel(); // another call may have started one meanwhile
    if (!next) return;
    const activate = () => {
      this.activatePlanned(next.id).catch(ignoreError);
    };
    this.timer = startLongTimer(activate, moment(next.plannedActivationDate).diff(moment()));
  }

  private async activatePlanned(id: number): Promise<void> {
    await this.storage.setActiveInDB(id, this.type);
    const version = await this.storage.loadFromDB(this.type, false, false);
    if (version) {
      this.applyVersion(version.softwareVersion, version.version, version.content as T);
      this.activationEvent.dispatch();
    }
    await this.planActivation();
  }

  private applyVersion(softwareVersion: string, version: string, content: T): void {
    this.softwareVersion = softwareVersion;
    this.version = String(version);
    this.content = content;
    this.updateEvent.dispatch(content);
  }
}
