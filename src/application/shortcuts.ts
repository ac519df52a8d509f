import type { HardwareKey } from '../../platform/plugins';
import { AppStack } from '../core/appStack';
import { Container } from '../core/dependencyInjection';
import { Router } from '../core/router';
import { Mdm } from '../device/mdm';
import { Reporting, ReportingLevel } from '../device/reporting';
import { MdSettings } from '../masterData/mdSettings';
import { pressFooterButton } from './footerButtons';

/**
 * The actions of a hardware key, as JSON texts. They only work in the workflows of `routes`, or everywhere if `routes`
 * is empty.
 */
export interface Shortcut {
  keyCode: number | string;
  routes: string[];
  actionPushed?: string;
  actionReleased?: string;
}

interface Action {
  action: string;
  route?: string;
  params?: object;
  /** The position of a footer button, counted from 1. */
  position?: number;
}

/** The names of key events, by the numbers that the agent uses. */
const eventNames = ['hwkeydown', 'hwkeyup', 'hwkeymultiple'];

/**
 * Returns the shortcut for a key. The first one that names only this workflow takes precedence. If there is none, goes
 * through the list: a shortcut replaces the previous choice if it names fewer workflows, or if the previous choice
 * names none. A shortcut that names none works everywhere.
 */
export function chooseShortcut(
  shortcuts: Shortcut[],
  keyCode: number,
  workflow: string | undefined,
): Shortcut | undefined {
  const matching = shortcuts.filter(
    (shortcut) =>
      keyCode !== 0 &&
      Number(shortcut.keyCode) === keyCode &&
      (shortcut.routes.length === 0 || shortcut.routes.includes(workflow ?? '')),
  );
  const alone = matching.find(({ routes }) => routes.length === 1);
  if (alone || matching.length === 0) return alone;
  return matching.reduce((best, next) =>
    best.routes.length === 0 || next.routes.length < best.routes.length ? next : best,
  );
}

function run({ action, route, params, position = 0 }: Action): void {
  if (action === 'route') Container.get(Router).routeTo(route ?? '', { ...params });
  else if (action === 'footerButton') pressFooterButton((buttons) => buttons[position - 1]);
}

/** Returns false if there is no shortcut, or if it has failed. The page then gets the key. */
function runShortcut(shortcut: Shortcut | undefined, key: HardwareKey, eventName: string): boolean {
  if (!shortcut) return false;
  const texts: Record<string, string | undefined> = {
    hwkeydown: shortcut.actionPushed,
    hwkeyup: shortcut.actionReleased,
  };
  const text = texts[eventName];
  try {
    if (text) run(JSON.parse(text));
    return true;
  } catch (error) {
    Container.get(Reporting).report(
      ReportingLevel.IMPORTANT,
      'application',
      'application/application',
      'hwKeyEventListener',
      'Shortcut failed to execute',
      [
        ['keyCode', key.keyCode],
        ['keyAction', eventName],
        ['symbolicName', key.symbolicKeyName],
        ['action', text],
        ['error', error],
      ],
    );
    return false;
  }
}

function dispatchToPage(key: HardwareKey, eventName: string): void {
  const page = document.querySelector('.mox-active-page');
  const focused = document.activeElement;
  const target = focused && page?.contains(focused) ? focused : page;
  const { keyCode, scanCode, symbolicKeyName, repeatCount, systemTimeInMillis: time } = key;
  const detail = { keyCode, scanCode, symbolicKeyName, repeatCount, time };
  target?.dispatchEvent(new CustomEvent(eventName, { bubbles: true, cancelable: true, detail }));
}

/** Handles hardware keys that only the agent reports. They run a shortcut of the settings, or else reach the page. */
export function followHardwareKeys(): void {
  Container.get(Mdm).onHardwareKey((key) => {
    const eventName = eventNames[key.keyAction];
    const config = Container.get(MdSettings).getSettings<{ keyShortcuts?: Record<string, Shortcut> }>(
      'hardware.config',
    );
    if (!eventName || !config) return;
    const [workflow] = Container.get(AppStack).getActiveWorkflowList().slice(-1);
    const shortcut = chooseShortcut(Object.values(config.keyShortcuts ?? {}), key.keyCode, workflow);
    if (!runShortcut(shortcut, key, eventName)) dispatchToPage(key, eventName);
  });
}
