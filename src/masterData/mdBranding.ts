import { Service } from '../core/dependencyInjection';
import { tryStorage } from '../core/pageStorage';
import { MdSettingsManager } from './mdSettingsManager';

/**
 * Id of a style element in the start page, and key of its text in the local storage. The page fills the element from
 * there before the settings are loaded.
 */
const NAME = 'mdBranding';

/** The colours of the company. */
@Service()
export class MdBranding extends MdSettingsManager {
  protected update(): void {
    const style = this.mdSettings.getMasterData<string>('branding', 'text', true) || '';
    const element = document.getElementById(NAME);
    // Writing the same text would make the browser compute all styles again.
    if (element && element.textContent !== style) element.textContent = style;
    tryStorage((storage) => (style ? storage.setItem(NAME, style) : storage.removeItem(NAME)));
  }
}
