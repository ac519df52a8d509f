import { Service } from '../core/dependencyInjection';
import { textOfEntry } from './masterTexts';
import { MdSettingsManager } from './mdSettingsManager';

/** A kind of chamber, such as one for frozen goods. */
export class ChamberTypes {
  id = '';
  name = '';
  /** The CSS class that marks the chamber in lists. */
  stylesheet = '';

  toString(): string {
    return textOfEntry('chamber.masterTranslation.chamberType', this.id, this.name);
  }
}

/** The kinds of chambers that some checkpoints use. */
export class ChamberObject {
  checkpoints: string[] = [];
  chamberTypes: ChamberTypes[] = [];
}

interface StoredChamber {
  checkpoint?: string[];
  chamberTypes: Partial<Pick<ChamberTypes, 'id' | 'name' | 'stylesheet'>>[];
}

/** The temperature chambers of vehicles. */
@Service()
export class MdChamber extends MdSettingsManager {
  private chambers: ChamberObject[] = [];

  getChamberTypes(checkpoint: string): ChamberTypes[] {
    const found: ChamberTypes[] = [];
    for (const { checkpoints, chamberTypes } of this.chambers)
      if (checkpoints.includes(checkpoint)) found.push(...chamberTypes);
    return found;
  }

  getChamberByType(id: string, checkpoint: string): ChamberTypes | null {
    return this.getChamberTypes(checkpoint).find((type) => type.id === id) ?? null;
  }

  protected update(): void {
    const stored = this.mdSettings.getMasterData<StoredChamber[]>('masterChamber', 'json') ?? [];
    this.chambers = stored.map(({ checkpoint, chamberTypes }) =>
      Object.assign(new ChamberObject(), {
        checkpoints: checkpoint ?? [],
        chamberTypes: chamberTypes.map((type) => Object.assign(new ChamberTypes(), type)),
      }),
    );
  }
}
