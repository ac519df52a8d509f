import { observable } from 'knockout';
import { LoadingUnitSet } from '../model/data/loadingUnitSet';

/** The loading units of a module. They come with tours, which this edition does not have: the set starts empty. */
export class LoadingUnitVm {
  readonly data = observable(new LoadingUnitSet());

  async deleteLoadingUnitsForProcess(checkpoint: string): Promise<void> {
    this.data().loadingUnits.remove((unit) => unit.checkpoint === checkpoint);
  }

  destroy(): void {}
}
