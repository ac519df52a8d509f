import { Container, Inject, Service } from '../core/dependencyInjection';
import { Repository } from './repository/repository';
import { isKeptAfterTraining } from './repository/trainingBackup';

type Listener = (text: string | undefined) => void;

/** Small texts that are stored by name and survive a restart. Each belongs to one part of the model. */
@Service()
export class StoredTexts {
  @Inject(() => Repository) private readonly repository!: Repository;

  private readonly listeners = new Map<string, Listener>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Passes a stored text to `listener` before the first screen opens, and again after training mode if practice may
   * have changed the text. Must be called in a constructor.
   */
  subscribe(name: string, listener: Listener): void {
    this.listeners.set(name, listener);
  }

  /** Reads a text that is rarely needed or may grow. Texts with a listener are read at every start. */
  load(name: string): Promise<string | undefined> {
    return this.repository.loadPersistantData(name);
  }

  /** @param text null deletes the stored text */
  async save(name: string, text: string | null): Promise<void> {
    if (text === null) await this.repository.deletePersistantData(name);
    else await this.repository.savePersistantData(name, text);
  }

  /**
   * Reads the texts that have a listener, and passes them to it.
   *
   * @param afterPractice whether to read only the texts that training mode may have changed
   */
  async read(afterPractice = false): Promise<void> {
    const names = Array.from(this.listeners.keys()).filter(
      (name) => !afterPractice || !isKeptAfterTraining(name),
    );
    const texts = await this.repository.loadPersistantTexts(names);
    for (const name of names) this.listeners.get(name)!(texts.get(name));
  }
}
