import { toJSON } from 'knockout';
import type { VehicleCheckResult } from '../../model/data/vehicleCheckResult';
import type { VehicleType } from '../../model/data/vehicleType';
import type { Model } from '../../model/model';
import { UNFINISHED_CHECK } from '../../model/repository/rescue';

export { UNFINISHED_CHECK };

/** What was recorded for a vehicle that the driver has gone on from. */
interface StoredVehicle<Element> {
  number: string;
  reportedNumber?: string;
  element: Element;
}

export interface UnfinishedCheck<Check = object, Element = object> {
  time: string;
  /** Who was registered; empty when nobody was. */
  driver?: string;
  /** Of the checked vehicles, by vehicle type. */
  numbers: Record<string, string>;
  reportedNumbers: Record<string, string>;
  check: Check;
  waiting?: StoredVehicle<Element>[];
}

type Storage = Pick<Model, 'loadPersistantGroup' | 'savePersistantGroup' | 'generateUniqueId'>;

/** The check is stored after every tap. Its photos are large: each is stored once, and the check names it. */
export class UnfinishedStore {
  /** Names by what the photos show. */
  private names = new Map<string, string>();
  /** The names under which photos are stored, or about to be. */
  private stored: ReadonlySet<string> = new Set();

  constructor(private readonly storage: Storage) {}

  async save(unfinished: UnfinishedCheck<VehicleCheckResult, VehicleType>): Promise<void> {
    const { check, waiting = [] } = unfinished;
    const names = new Map<string, string>();
    for (const { status } of [...check.vehicleTypeList(), ...waiting.map(({ element }) => element)])
      for (const { image } of status())
        for (const { content } of image)
          if (content)
            names.set(
              content,
              this.names.get(content) ?? `${UNFINISHED_CHECK}.${this.storage.generateUniqueId()}`,
            );
    this.names = names;
    const text = toJSON(unfinished, (_: string, value: unknown) =>
      typeof value === 'string' ? (names.get(value) ?? value) : value,
    );
    const texts = new Map<string, string | undefined>([[UNFINISHED_CHECK, text]]);
    for (const [content, name] of names) texts.set(name, this.stored.has(name) ? undefined : content);
    await this.replace(texts);
  }

  async load(): Promise<UnfinishedCheck | undefined> {
    const texts = await this.storage.loadPersistantGroup(UNFINISHED_CHECK);
    const text = texts.get(UNFINISHED_CHECK);
    texts.delete(UNFINISHED_CHECK);
    for (const [name, content] of texts) this.names.set(content, name);
    this.stored = new Set(texts.keys());
    try {
      return text ? JSON.parse(text, (_, value) => texts.get(value) ?? value) : undefined;
    } catch {
      return undefined;
    }
  }

  delete(): Promise<void> {
    return this.replace(new Map());
  }

  /** The photos are no longer on the device, or nobody knows: the next change stores them anew. */
  forgetStored(): void {
    this.stored = new Set();
  }

  /** The next change can begin before this one is stored, and comes after it. */
  private async replace(texts: Map<string, string | undefined>): Promise<void> {
    this.stored = new Set(texts.keys());
    try {
      await this.storage.savePersistantGroup(UNFINISHED_CHECK, texts);
    } catch (error) {
      this.forgetStored();
      throw error;
    }
  }
}
