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

/**
 * Stores the unfinished check after every tap. Photos are large, so each is stored only once, and the check contains
 * its name.
 */
export class UnfinishedStore {
  /** The names under which photos are stored, by the content of the photo. */
  private photoNames = new Map<string, string>();
  /** The names under which texts are stored, or will be stored soon. */
  private storedNames: ReadonlySet<string> = new Set();

  constructor(private readonly storage: Storage) {}

  /**
   * Replaces the stored check. A second call can begin before the first one has finished. Its data is then stored last.
   *
   * @param keepsEntered if true, the plates that the driver entered instead of the registered ones stay stored, because
   *   the check continues
   * @param write stores the texts; a caller can pass its own function to store something else together with them
   */
  async save(
    vehicles: readonly UnfinishedVehicle<VehicleType>[],
    keepsEntered: boolean,
    write = (texts: Texts) => this.storage.savePersistantGroup(UNFINISHED_CHECK, texts),
  ): Promise<void> {
    const texts = this.toTexts(vehicles);
    if (keepsEntered) texts.set(ENTERED_VEHICLES, undefined);
    this.storedNames = new Set(texts.keys());
    try {
      await write(texts);
    } catch (error) {
      // It is unknown which photos were stored, so the next change stores all of them again.
      this.storedNames = new Set();
      throw error;
    }
  }

  async load(): Promise<UnfinishedVehicle[]> {
    const texts = await this.storage.loadPersistantGroup(UNFINISHED_CHECK);
    const text = texts.get(UNFINISHED_CHECK);
    texts.delete(UNFINISHED_CHECK);
    for (const [name, content] of texts) this.photoNames.set(content, name);
    this.storedNames = new Set(texts.keys());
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
              this.photoNames.get(content) ?? `${UNFINISHED_CHECK}.${this.storage.generateUniqueId()}`,
            );
    this.photoNames = names;
    if (!vehicles.length) return new Map();
    // This is several times faster than `toJSON` of knockout, which copies everything first.
    const text = JSON.stringify({ vehicles }, (_, value: unknown) => {
      const content = unwrap(value);
      return typeof content === 'string' ? (names.get(content) ?? content) : content;
    });
    const texts = new Map<string, string | undefined>([[UNFINISHED_CHECK, text]]);
    for (const [content, name] of names) texts.set(name, this.storedNames.has(name) ? undefined : content);
    return texts;
  }
}
