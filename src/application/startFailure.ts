import { LanguageModule } from '../contracts/languageModule';
import { getBaseConfig, mox } from '../contracts/mox';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { View } from '../core/view';
import { isInUse } from '../device/sqlite/errors';
import { LONGEST_START } from '../device/sqlite/patience';
import { getLastLanguage, loadBrowserLanguage } from '../model/appearance/languageFiles';
import { Repository } from '../model/repository/repository';
import { DATABASE_STAYS } from './databaseCheck';
import { isStorageRefused } from './refusedStorage';

function addElement(parent: HTMLElement, tag: string, text: string, className = ''): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  element.textContent = text;
  parent.appendChild(element);
  return element;
}

/** Says on the start page what is wrong, and offers another try. The texts need no service. */
function showStartMessage(
  reason: 'slow' | 'failed' | 'damaged' | 'inUse' | 'refused',
  error?: unknown,
): void {
  // Beside the English texts, which are always there, the start loads those of the driver, and later those of the back-end.
  const { en, ...others } = mox.languages ?? {};
  const last = getLastLanguage();
  const own = (last ? mox.languages?.[last] : Object.values(others)[0]) ?? en;
  const texts = own?.texts.start as Record<string, string> | undefined;
  const message = document.getElementById('mox-app-load-error');
  const progress = document.getElementById('mox-app-load-success');
  // Where the texts did not arrive, the start page has said so itself.
  if (!texts || !message || !progress) return;
  if (reason !== 'slow') progress.style.display = 'none';
  message.textContent = '';
  addElement(message, 'p', texts[reason], 'mox-red mox-font-xl');
  addElement(message, 'button', texts.retry, 'mox-startup-retry').onclick = () => location.reload();
  addElement(message, 'p', texts.help);
  // For whoever the driver calls.
  if (error) addElement(message, 'small', error instanceof Error ? error.message : String(error));
}

/** Over the page that the driver works on. It stands beside the body, which takes no touch while the app waits. */
function showSlowStart(tryAgain: () => void): () => void {
  // The start page speaks for itself.
  if (!View.topMostViewId) return () => undefined;
  const languages = Container.get(LanguageModule);
  const notice = addElement(document.documentElement, 'div', '', 'mox-slow-start');
  addElement(notice, 'p', languages.translate('start.slow'));
  addElement(notice, 'button', languages.translate('start.retry'), 'mox-startup-retry').onclick = () => {
    notice.remove();
    tryAgain();
  };
  return () => notice.remove();
}

async function makeWay(error: unknown): Promise<boolean> {
  try {
    return await Container.get(Repository).recovery.makeWay(error);
  } catch (failure) {
    ignoreError(failure);
    sessionStorage.setItem(DATABASE_STAYS, 'true');
    return false;
  }
}

async function onStartFailed(error: unknown): Promise<void> {
  if (await isStorageRefused()) {
    await loadBrowserLanguage().catch(() => undefined);
    showStartMessage('refused', error);
  } else if (isInUse(error)) showStartMessage('inUse');
  else showStartMessage((await makeWay(error)) ? 'damaged' : 'failed', error);
  ignoreError(error);
}

/** The driver is never left alone with a start that fails, or that waits for an answer which never comes. */
export async function watchStart(start: Promise<void>): Promise<void> {
  mox.showSlowStart = showSlowStart;
  // A preview waits for the page around it, however long that takes.
  const isPreview = getBaseConfig().env.type === 'LIVECONFIG';
  const patience = isPreview ? undefined : setTimeout(() => showStartMessage('slow'), LONGEST_START);
  await start.catch(onStartFailed);
  clearTimeout(patience);
}
