import { toJSON } from 'knockout';
import { parseOr } from '../../core/json';
import type { VehicleCheckResult } from '../../model/data/vehicleCheckResult';
import type { Model } from '../../model/model';

const NAME = 'unfinishedVehicleCheck';

export interface UnfinishedCheck {
  time: string;
  /** Who was registered; empty when nobody was. */
  driver?: string;
  /** Of the checked vehicles, by vehicle type. */
  numbers: Record<string, string>;
  reportedNumbers: Record<string, string>;
  check: object;
}

type Storage = Pick<
  Model,
  'loadPersistantData' | 'savePersistantData' | 'deletePersistantData' | 'generateUniqueId'
>;

/** The check is stored after every tap. Its photos are large: each is stored once, and the check names it. */
export class UnfinishedStore {
  /** Names by what the photos show. */
  private names = new Map<string, string>();
  /** The names under which photos are stored, as soon as they are known. */
  private stored?: Set<string>;
  private last: Promise<unknown> = Promise.resolve();

  constructor(private readonly storage: Storage) {}

  save(unfinished: UnfinishedCheck & { check: VehicleCheckResult }): Promise<void> {
    const names = new Map<string, string>();
    for (const { status } of unfinished.check.vehicleTypeList())
      for (const { image } of status())
        for (const { content } of image)
          if (content)
            names.set(content, this.names.get(content) ?? `${NAME}.${this.storage.generateUniqueId()}`);
    this.names = names;
    // What is being edited later must not be missing: the text is made now.
    const text = toJSON({ ...unfinished, photos: [...names.values()] }, (_: string, value: unknown) =>
      typeof value === 'string' ? (names.get(value) ?? value) : value,
    );
    return this.inTurn(async (stored) => {
      for (const [content, name] of names)
        if (!stored.has(name)) {
          await this.storage.savePersistantData(name, content);
          stored.add(name);
        }
      await this.storage.savePersistantData(NAME, text);
      await this.deletePhotos(stored, new Set(names.values()));
    });
  }

  load(): Promise<UnfinishedCheck | undefined> {
    return this.inTurn(async (stored) => {
      const text = await this.storage.loadPersistantData(NAME);
      if (!text) return undefined;
      const photos = new Map<string, string>();
      for (const name of stored) {
        const content = (await this.storage.loadPersistantData(name)) ?? '';
        photos.set(name, content);
        this.names.set(content, name);
      }
      try {
        return JSON.parse(text, (_, value) => photos.get(value) ?? value);
      } catch {
        return undefined;
      }
    });
  }

  delete(): Promise<void> {
    return this.inTurn(async (stored) => {
      await this.storage.deletePersistantData(NAME);
      await this.deletePhotos(stored);
    });
  }

  private async deletePhotos(stored: Set<string>, except?: Set<string>): Promise<void> {
    for (const name of [...stored])
      if (!except?.has(name)) {
        await this.storage.deletePersistantData(name);
        stored.delete(name);
      }
  }

  private inTurn<T>(work: (stored: Set<string>) => Promise<T>): Promise<T> {
    const done = this.last.then(async () => {
      this.stored ??= await this.findStored();
      return work(this.stored);
    });
    this.last = done.catch(() => undefined);
    return done;
  }

  /** An earlier start of the app may have left some. */
  private async findStored(): Promise<Set<string>> {
    const text = await this.storage.loadPersistantData(NAME);
    return new Set(parseOr<{ photos?: string[] }>(text, {}).photos);
  }
}
