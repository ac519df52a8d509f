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
export function showStartFailure(error: unknown): void {
  const texts = (/^de/i.test(navigator.language) ? furtherDe : furtherEn).start;
  const message = document.getElementById('mox-app-load-error');
  const progress = document.getElementById('mox-app-load-success');
  if (!message || !progress) return;
  progress.style.display = 'none';
  message.textContent = '';
  addElement(message, 'p', texts.failed, 'mox-red mox-font-xl');
  addElement(message, 'button', texts.retry, 'mox-startup-retry').onclick = () => location.reload();
  addElement(message, 'p', texts.help);
  // For whoever the driver calls.
  addElement(message, 'small', error instanceof Error ? error.message : String(error));
}
