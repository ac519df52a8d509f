import { Container } from '../core/dependencyInjection';
import { Router } from '../core/router';
import { MdSettings } from '../masterData/mdSettings';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';

/**
 * Returns a function that opens the route which fetches tours. Several pushes in a short time may open it only once.
 * While a screen holds the update lock, the route may have to wait.
 */
export function createTourTrigger(): () => void {
  const model = Container.get(Model);
  const settings = Container.get(MdSettings);
  let isWaiting = false;
  const update = () => {
    isWaiting = false;
    model.executeWithinUpdateLock({
      key: 'tourTriggerUpdate',
      soft: settings.getSettings('core.groupage.allowUpdatesWithinUpdateLock'),
      func: () => {
        if (!model.isTrainingModeEnabled() && Container.get(Registration).getComObj().valid)
          Container.get(Router).routeTo('tourTriggerUpdate');
      },
    });
  };
  return () => {
    const seconds = settings.getSettings('core.groupage.debounceUpdateTrigger');
    if (!(seconds > 0)) update();
    else if (!isWaiting) {
      isWaiting = true;
      setTimeout(update, seconds * 1000);
    }
  };
}
