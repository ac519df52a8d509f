import { unwrap } from 'knockout';
import {
  ENTERED_VEHICLES,
  readUnfinished,
  UNFINISHED_CHECK,
  type UnfinishedVehicle,
} from '../../model/data/unfinishedCheck';
import type { VehicleType } from '../../model/data/vehicleType';
import type { Model } from '../../model/model';

type Storage = Pick<Model, 'loadPersistantGroup' | 'savePersistantGroup' | 'generateUniqueId'>;
type Texts = Parameters<Storage['savePersistantGroup']>[1];

/** The check is stored after every tap. Its photos are large: each is stored once, and the check names it. */
export class UnfinishedStore {
  /** Names by what the photos show. */
  private names = new Map<string, string>();
  /** The names under which photos are stored, or about to be. */
  private stored: ReadonlySet<string> = new Set();

  constructor(private readonly storage: Storage) {}

  /**
   * From now on these are stored, and no others. The next change can begin before this one is stored, and comes after
   * it.
   *
   * @param keepsEntered the check goes on, and is about other vehicles than the registered ones
   * @param write stores the texts together with something else
   */
  async save(
    vehicles: readonly UnfinishedVehicle<VehicleType>[],
    keepsEntered: boolean,
    write = (texts: Texts) => this.storage.savePersistantGroup(UNFINISHED_CHECK, texts),
  ): Promise<void> {
    const texts = this.toTexts(vehicles);
    if (keepsEntered) texts.set(ENTERED_VEHICLES, undefined);
    this.stored = new Set(texts.keys());
    try {
      await write(texts);
    } catch (error) {
      // Nobody knows which photos are on the device: the next change stores them anew.
      this.stored = new Set();
      throw error;
    }
  }

  async load(): Promise<UnfinishedVehicle[]> {
    const texts = await this.storage.loadPersistantGroup(UNFINISHED_CHECK);
    const text = texts.get(UNFINISHED_CHECK);
    texts.delete(UNFINISHED_CHECK);
    for (const [name, content] of texts) this.names.set(content, name);
    this.stored = new Set(texts.keys());
    return readUnfinished(text, texts);
  }

  private toTexts(vehicles: readonly UnfinishedVehicle<VehicleType>[]): Map<string, string | undefined> {
    const names = new Map<string, string>();
    for (const { element } of vehicles)
      for (const { image } of element.status())
        for (const { content } of image)
          if (content)
            names.set(
              content,
              this.names.get(content) ?? `${UNFINISHED_CHECK}.${this.storage.generateUniqueId()}`,
            );
    this.names = names;
    if (!vehicles.length) return new Map();
    // Several times as fast as the way of knockout, which copies all first.
    const text = JSON.stringify({ vehicles }, (_, value: unknown) => {
      const content = unwrap(value);
      return typeof content === 'string' ? (names.get(content) ?? content) : content;
    });
    const texts = new Map<string, string | undefined>([[UNFINISHED_CHECK, text]]);
    for (const [content, name] of names) texts.set(name, this.stored.has(name) ? undefined : content);
    return texts;
  }
}
