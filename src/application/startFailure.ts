import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { isDamage } from '../device/sqlite/errors';
import { Repository } from '../model/repository/repository';
import furtherDe from '../translations/supplement/de.json';
import furtherEn from '../translations/supplement/en.json';

function addElement(parent: HTMLElement, tag: string, text: string, className = ''): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  element.textContent = text;
  parent.appendChild(element);
  return element;
}

/** Says on the start page that the app could not start, and offers another try. The texts need no service. */
function showStartFailure(error: unknown, reason: 'failed' | 'damaged'): void {
  const texts = (/^de/i.test(navigator.language) ? furtherDe : furtherEn).start;
  const message = document.getElementById('mox-app-load-error');
  const progress = document.getElementById('mox-app-load-success');
  if (!message || !progress) return;
  progress.style.display = 'none';
  message.textContent = '';
  addElement(message, 'p', texts[reason], 'mox-red mox-font-xl');
  addElement(message, 'button', texts.retry, 'mox-startup-retry').onclick = () => location.reload();
  addElement(message, 'p', texts.help);
  // For whoever the driver calls.
  addElement(message, 'small', error instanceof Error ? error.message : String(error));
}

export async function onStartFailed(error: unknown): Promise<void> {
  const isDamaged = isDamage(error);
  // Otherwise no other try would ever succeed.
  if (isDamaged) await Container.get(Repository).putAside().catch(ignoreError);
  showStartFailure(error, isDamaged ? 'damaged' : 'failed');
  ignoreError(error);
}
