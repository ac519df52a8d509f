import { LanguageModule } from '../contracts/languageModule';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Keyboard } from '../device/speechToText';

const SELECTOR = 'data-mox-keyboard-selector';
/**
 * Milliseconds after which the focused field is scrolled into view again. This is repeated, because the web view
 * resizes the page in steps while the keyboard slides in.
 */
const SCROLL_TIMES = [0, 100, 200, 300, 400, 500];

const isFormControl = (target: EventTarget | null): target is HTMLElement =>
  target instanceof Element && target.matches('input, textarea, select, button');

/** Keeps the focused field visible above the on-screen keyboard, and asks for the decimal keyboard for numbers. */
export function followScreenKeyboard(): void {
  const keyboard = Container.get(Keyboard);
  const notify = ({ target }: Event) => {
    if (!isFormControl(target)) return;
    if (target.matches('input[type=number]:not([inputmode])')) target.setAttribute('inputmode', 'decimal');
    keyboard.onInputFocus().catch(ignoreError);
  };
  document.addEventListener('contextmenu', (event) => event.preventDefault());
  document.addEventListener('click', notify);
  document.addEventListener('focusin', notify);

  keyboard.onVisibilityChanged((isVisible) => {
    document.body.classList.toggle('mox-keyboard-visible', isVisible);
    if (!isVisible) return;
    const scroll = () => document.activeElement?.scrollIntoView({ block: 'nearest' });
    scroll();
    for (const time of SCROLL_TIMES) setTimeout(scroll, time);
  });
}

export function followInputLanguage(): void {
  const keyboard = Container.get(Keyboard);
  const language = Container.get(LanguageModule);
  const setLanguage = () => keyboard.setLanguage(language.get()).catch(ignoreError);
  language.addListener(setLanguage);
  setLanguage();

  let lastSelector: string | null | undefined;
  document.addEventListener('focusin', ({ target }) => {
    const selector = target instanceof Element ? target.getAttribute(SELECTOR) : null;
    if (selector === lastSelector) return;
    lastSelector = selector;
    keyboard.setSelector(selector).catch(ignoreError);
  });
}
