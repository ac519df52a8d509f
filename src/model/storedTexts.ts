import { Container, Inject, Service } from '../core/dependencyInjection';
import { isRealText } from './repository/practice';
import { Repository } from './repository/repository';

type Take = (text: string | undefined) => void;

/** Small texts that are stored by name and survive a restart. Each belongs to one part of the model. */
@Service()
export class StoredTexts {
  @Inject(() => Repository) private readonly repository!: Repository;

  private readonly takers = new Map<string, Take>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Must be called in a constructor. `take` gets the text before the first screen opens, and again after training mode
   * if practice may have changed it.
   */
  follow(name: string, take: Take): void {
    this.takers.set(name, take);
  }

  /** Reads a text that is rarely needed or may grow. Followed texts are read at every start. */
  load(name: string): Promise<string | undefined> {
    return this.repository.loadPersistantData(name);
  }

  /** @param text null deletes the stored text */
  async save(name: string, text: string | null): Promise<void> {
    if (text === null) await this.repository.deletePersistantData(name);
    else await this.repository.savePersistantData(name, text);
  }

  /** @param afterPractice reads only the texts that training mode may have changed */
  async read(afterPractice = false): Promise<void> {
    const names = Array.from(this.takers.keys()).filter((name) => !afterPractice || !isRealText(name));
    const texts = await this.repository.loadPersistantTexts(names);
    for (const name of names) this.takers.get(name)!(texts.get(name));
  }
}
