import { LanguageModule } from '../contracts/languageModule';
import { getBaseConfig, mox } from '../contracts/mox';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { View } from '../core/view';
import { isInUse } from '../device/sqlite/errors';
import { START_TIMEOUT } from '../device/sqlite/timeouts';
import { getLastLanguage, loadBrowserLanguage } from '../model/appearance/languageFiles';
import { Repository } from '../model/repository/repository';
import { isStorageBlocked } from './blockedStorage';
import { DATABASE_NOT_REPLACED } from './databaseCheck';

function addElement(parent: HTMLElement, tag: string, text: string, className = ''): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  element.textContent = text;
  parent.appendChild(element);
  return element;
}

/** Shows on the start page what is wrong, with a button to try again. Works without any service of the app. */
function showStartMessage(
  reason: 'slow' | 'failed' | 'damaged' | 'inUse' | 'refused',
  error?: unknown,
): void {
  // `mox.languages` always contains English. The start adds the driver's language, and later the language that the
  // back-end has sent.
  const { en, ...others } = mox.languages ?? {};
  const last = getLastLanguage();
  const own = (last ? mox.languages?.[last] : Object.values(others)[0]) ?? en;
  const texts = own?.texts.start as Record<string, string> | undefined;
  const message = document.getElementById('mox-app-load-error');
  const progress = document.getElementById('mox-app-load-success');
  // If the texts are missing, the start page itself has shown a message.
  if (!texts || !message || !progress) return;
  if (reason !== 'slow') progress.style.display = 'none';
  message.textContent = '';
  addElement(message, 'p', texts[reason], 'mox-red mox-font-xl');
  addElement(message, 'button', texts.retry, 'mox-startup-retry').onclick = () => location.reload();
  addElement(message, 'p', texts.help);
  // Shows the error for the person whom the driver calls.
  if (error) addElement(message, 'small', error instanceof Error ? error.message : String(error));
}

/**
 * Shows a message over the page on which the driver works, with a button to try again. The message is outside the body,
 * which ignores taps while the app waits.
 *
 * @returns a function that removes the message
 */
function showSlowStart(tryAgain: () => void): () => void {
  // Before the first page, the start page is still visible and shows its own message.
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

async function repairDatabase(error: unknown): Promise<boolean> {
  try {
    return await Container.get(Repository).recovery.repairDatabase(error);
  } catch (failure) {
    ignoreError(failure);
    sessionStorage.setItem(DATABASE_NOT_REPLACED, 'true');
    return false;
  }
}

async function onStartFailed(error: unknown): Promise<void> {
  if (await isStorageBlocked()) {
    await loadBrowserLanguage().catch(() => undefined);
    showStartMessage('refused', error);
  } else if (isInUse(error)) showStartMessage('inUse');
  else showStartMessage((await repairDatabase(error)) ? 'damaged' : 'failed', error);
  ignoreError(error);
}

/** Shows a message if the start fails or takes very long. */
export async function watchStart(start: Promise<void>): Promise<void> {
  mox.showSlowStart = showSlowStart;
  // The preview waits for the page around it, however long that takes.
  const isPreview = getBaseConfig().env.type === 'LIVECONFIG';
  const slowTimer = isPreview ? undefined : setTimeout(() => showStartMessage('slow'), START_TIMEOUT);
  await start.catch(onStartFailed);
  clearTimeout(slowTimer);
}
