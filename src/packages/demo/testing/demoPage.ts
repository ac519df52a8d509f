import { MdSettings } from '../../../application/mdSettings';
import { Container } from '../../../core/dependencyInjection';
import { startViewBinding } from '../../../core/viewBinding';
import { registerDemo, startDemo } from '../demo';

export function start(): void {
  document.body.innerHTML = '<div id="zel3pagecontainer" class="mox-pagecontainer"></div>';
  startViewBinding();
  registerDemo();
  startDemo();
}

/** Brings templates with the settings, as the back-end can at any time. */
export const configure = (templates: object): void =>
  Container.get(MdSettings).setTemporarySettings({ masterData: { templates } });
