import { Container, Inject, Service } from '../core/dependencyInjection';
import { isRealText } from './repository/practice';
import { Repository } from './repository/repository';

type Take = (text: string | undefined) => void;

/** Small texts that outlive the app. Each belongs to a part of the model, which says what it stands for. */
@Service()
export class StoredTexts {
  @Inject(() => Repository) private readonly repository!: Repository;

  private readonly takers = new Map<string, Take>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** For constructors: the text is taken before the first screen opens, and anew when training mode has ended. */
  follow(name: string, take: Take): void {
    this.takers.set(name, take);
  }

  /** For what is needed now and then, or may grow: followed texts are read at every start. */
  load(name: string): Promise<string | undefined> {
    return this.repository.loadPersistantData(name);
  }

  /** @param text null: nothing is to be left of it */
  async save(name: string, text: string | null): Promise<void> {
    if (text === null) await this.repository.deletePersistantData(name);
    else await this.repository.savePersistantData(name, text);
  }

  /** @param afterPractice those that training mode leaves alone are known */
  async read(afterPractice = false): Promise<void> {
    const names = Array.from(this.takers.keys()).filter((name) => !afterPractice || !isRealText(name));
    const texts = await this.repository.loadPersistantTexts(names);
    for (const name of names) this.takers.get(name)!(texts.get(name));
  }
}
