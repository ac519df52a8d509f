import { Service } from '../core/dependencyInjection';
import { tryStorage } from '../core/pageStorage';
import { MdSettingsManager } from './mdSettingsManager';

/** The page has a style element of this name. It fills it from the local storage before the settings are there. */
const NAME = 'mdBranding';

/** The colours of the company. */
@Service()
export class MdBranding extends MdSettingsManager {
  protected update(): void {
    const style = this.mdSettings.getMasterData<string>('branding', 'text', true) || '';
    const element = document.getElementById(NAME);
    // Writing the same styles again would make the browser work them out again.
    if (element && element.textContent !== style) element.textContent = style;
    tryStorage((storage) => (style ? storage.setItem(NAME, style) : storage.removeItem(NAME)));
  }
}
