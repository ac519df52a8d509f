import { InputBlocker } from '../contracts/inputBlocker';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { pressFooterButton } from './footerButtons';
import { type Direction, findNextCursorItem } from './nextCursorItem';

const CURSOR = 'mox-cursor';
const WITHIN = 'mox-cursor-within';
const EDITING = 'mox-cursor-editing';
const LISTENING = ['mox-focusListenerActive', 'mox-tapListenerActive'];

const TAB = 9;
const ENTER = 13;
const DIRECTIONS: Record<number, Direction | undefined> = {
  [TAB]: 'down',
  37: 'left',
  38: 'up',
  39: 'right',
  40: 'down',
};
/** Keys that change a text although they type no character; 229 comes from on-screen keyboards. */
const EDITING_KEYS = ['Backspace', 'Delete', 'Dead', 'Process'];
const COMPOSED_KEY = 229;

const LONG_PRESS = 1000;
const SCROLL_STEP = 20;
const AT_ORIGIN = { left: 0, top: 0, right: 0, bottom: 0 };

type Field = HTMLInputElement | HTMLTextAreaElement;

const isField = (element: Element | null): element is Field => !!element?.matches('input, textarea');
const isDisabled = (element: Element): boolean => !!element.getAttribute('disabled');
const isVisible = (element: Element): boolean => element.getClientRects().length > 0;

/** Whether a key changes a text. Shift, function and trigger keys do not. */
function changesText(event: KeyboardEvent): boolean {
  const { key, ctrlKey, altKey, metaKey, keyCode } = event;
  if (EDITING_KEYS.includes(key) || keyCode === COMPOSED_KEY) return true;
  const isCommand = (ctrlKey || altKey || metaKey) && !event.getModifierState('AltGraph');
  return [...key].length === 1 && !isCommand;
}

/** Sets the text of a field with the same events as typing, so that the view model gets it. */
function enterText(field: Field, text: string): void {
  if (field.value === text) return;
  field.value = text;
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
}

/**
 * Lets the driver use the active page with hardware keys. Arrow keys move a cursor, which highlights an element. Enter
 * activates this element, and typing fills a field. The cursor appears with the first arrow key.
 */
@Service()
export class Cursor {
  @Inject(() => InputBlocker) private readonly inputBlocker!: InputBlocker;

  private isUsed = false;
  /** The direction of the last arrow key, if the focused field got the key and the cursor did not move. */
  private ignoredDirection?: Direction;
  private longPress?: ReturnType<typeof setTimeout>;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(): void {
    document.addEventListener('keydown', (event) => this.handleKeyDownEvent(event));
    document.addEventListener('keyup', (event) => this.handleKeyUpEvent(event));
  }

  handleKeyDownEvent(event: KeyboardEvent): void {
    if (this.inputBlocker.isInputBlocked()) return;
    const direction = DIRECTIONS[event.keyCode];
    if (direction) this.move(direction, event);
    else if (!this.isUsed) return;
    else if (event.keyCode === ENTER) this.handleEnter(event);
    else if (changesText(event)) this.replaceText();
  }

  handleKeyUpEvent(event: KeyboardEvent): void {
    if (event.keyCode === ENTER) this.cancelLongPress();
  }

  isInUse(): boolean {
    return this.isUsed;
  }

  /** Whether the element at the cursor is a field that gets typed text. */
  isWithinEdit(): boolean {
    const element = this.getCurrentCursorPosition();
    return isField(element) && element === document.activeElement;
  }

  get activePage(): HTMLElement | null {
    return document.querySelector<HTMLElement>('.mox-active-page');
  }

  getCurrentCursorPosition(): HTMLElement | null {
    return this.activePage?.querySelector<HTMLElement>(`.${CURSOR}`) ?? null;
  }

  getAvailableCursorItems(page: Element | null = this.activePage): HTMLElement[] {
    const elements = page?.querySelectorAll<HTMLElement>('*') ?? [];
    return [...elements].filter((element) => isVisible(element) && this.justifyItem(element));
  }

  /** Whether the cursor can be moved to the element. */
  justifyItem(element: HTMLElement): boolean {
    const { parentElement: parent } = element;
    if (!element.offsetParent || isDisabled(element) || element.matches('canvas')) return false;
    if (!parent || /footer|header/.test(parent.className)) return false;
    if (element.hasAttribute('tabindex')) return element.tabIndex >= 0;
    const binding = element.getAttribute('data-bind') ?? '';
    return /click'?:/.test(binding) || isField(element) || element.className.includes('mox-btn');
  }

  /**
   * Moves the cursor and returns its element. If there is no other element to move to, scrolls the page and returns
   * null.
   */
  move(direction: Direction, event: Event): HTMLElement | null {
    this.prepareActivePage();
    const page = this.activePage;
    if (!page) return null;
    const current = this.getCurrentCursorPosition();
    if (current && this.isLeftToField(current, direction)) {
      this.ignoredDirection = direction;
      return current;
    }
    const stops = this.getAvailableCursorItems();
    const boxes = stops.map((stop) => stop.getBoundingClientRect());
    const next = stops[findNextCursorItem(direction, current?.getBoundingClientRect() ?? AT_ORIGIN, boxes)];
    event.preventDefault();
    if (next && next !== current) {
      this.setCursor(next);
      return next;
    }
    const content = page.querySelector('.mox-page-content');
    if (content && direction === 'up') content.scrollTop -= SCROLL_STEP;
    if (content && direction === 'down') content.scrollTop += SCROLL_STEP;
    return null;
  }

  /**
   * Handles Enter: begins or ends the editing of a field, and clicks other elements. If there is no cursor, or its
   * field is the only element of the page, leads to the next page.
   */
  triggerCurrentPosition(event: Event): void {
    this.prepareActivePage();
    if (!this.activePage) return;
    const current = this.getCurrentCursorPosition();
    if (!current || (isField(current) && this.getAvailableCursorItems().length === 1)) this.proceed();
    // Checks the field in which the key was pressed, because the page may have removed the focus since.
    else if (isField(current)) this.toggleCursorFocus(event.target !== current);
    // The element may have been disabled or hidden since the cursor was moved to it.
    else if (this.justifyItem(current)) current.click();
    event.preventDefault();
  }

  /** Presses the last button of the footer, which leads to the next page. */
  proceed(): void {
    pressFooterButton((buttons) => buttons.pop());
  }

  setCursor(element: HTMLElement): void {
    const page = this.activePage;
    const previous = this.getCurrentCursorPosition();
    if (previous) {
      this.toggleCursorFocus(false);
      previous.classList.remove(CURSOR);
      page?.querySelectorAll(`.${WITHIN}`).forEach((other) => {
        other.classList.remove(WITHIN);
      });
      if (previous !== element) (document.activeElement as HTMLElement | null)?.blur();
    }
    if (element.tabIndex === -1) element.tabIndex = 0;
    element.scrollIntoView({ behavior: 'smooth', block: 'center' });
    element.classList.add(CURSOR, WITHIN);
    let parent = element.parentElement;
    while (parent && parent !== page && parent.parentElement !== page) {
      parent.classList.add(WITHIN);
      parent = parent.parentElement;
    }
    if (this.isWithinEdit()) element.classList.add(EDITING);
    if (this.isUsed) return;
    this.isUsed = true;
    this.prepareActivePage();
  }

  setCursorChecked(element: HTMLElement): boolean {
    const isStop = this.getAvailableCursorItems().includes(element);
    if (isStop) this.setCursor(element);
    return isStop;
  }

  setCursorByFocus(): void {
    const focused = document.activeElement;
    if (focused instanceof HTMLElement && this.activePage?.contains(focused)) this.setCursorChecked(focused);
  }

  /** @param on whether to focus the field; if it is missing, the focus is toggled */
  toggleCursorFocus(on = !this.isWithinEdit()): void {
    const field = this.getCurrentCursorPosition();
    if (!isField(field)) return;
    if (on) field.focus();
    else field.blur();
    field.classList.toggle(EDITING, on);
  }

  /** Returns the active page, and resets `ignoredDirection`. */
  refreshActivePage(): HTMLElement | null {
    this.ignoredDirection = undefined;
    return this.activePage;
  }

  prepareActivePage(): void {
    const page = this.refreshActivePage();
    if (!page || !this.isUsed) return;
    if (!page.classList.contains(LISTENING[0])) {
      page.classList.add(...LISTENING);
      page.addEventListener('focus', ({ target }) => this.onFocus(target as HTMLElement), true);
      page.addEventListener('click', ({ target }) => this.onTap(target as Element));
    }
    if (!this.getCurrentCursorPosition()) this.setCursorByFocus();
  }

  private isLeftToField(element: HTMLElement, direction: Direction): boolean {
    if (element !== document.activeElement) return false;
    const isSideways = direction === 'left' || direction === 'right';
    return element.matches('textarea, input[type=number]') || (isSideways && element.matches('input'));
  }

  private handleEnter(event: KeyboardEvent): void {
    const current = this.getCurrentCursorPosition();
    // Ignores repeats of a held key: they would confirm the next page before the driver has read it.
    if (event.repeat || this.longPress !== undefined) event.preventDefault();
    else if (current instanceof HTMLTextAreaElement)
      this.longPress = setTimeout(() => {
        this.longPress = undefined;
        enterText(current, current.value.trim());
        this.triggerCurrentPosition(event);
      }, LONG_PRESS);
    else this.triggerCurrentPosition(event);
  }

  private cancelLongPress(): void {
    clearTimeout(this.longPress);
    this.longPress = undefined;
  }

  /** Lets typed text replace the text of the field at the cursor. */
  private replaceText(): void {
    const field = this.getCurrentCursorPosition();
    if (!isField(field) || !field.matches(':read-write') || this.isWithinEdit()) return;
    // The driver may still be editing the field although it has lost the focus, for example after Tab on the last field
    // of a page. Its text then stays.
    const isStillEdited = field.classList.contains(EDITING);
    this.toggleCursorFocus(true);
    if (!isStillEdited) enterText(field, '');
  }

  /**
   * Removes the focus from an element that is not at the cursor: the focus follows the cursor, not the other way round.
   */
  private onFocus(element: HTMLElement): void {
    if (element === this.getCurrentCursorPosition()) return;
    const direction = this.ignoredDirection;
    element.blur();
    if (direction) this.move(direction, new Event('focus'));
  }

  private onTap(element: Element): void {
    const current = this.getCurrentCursorPosition();
    if (element === current) return;
    const stops = this.getAvailableCursorItems();
    let stop: Element | null = element;
    while (stop && !stops.includes(stop as HTMLElement)) stop = stop.parentElement;
    if (!stop) return;
    this.setCursor(stop as HTMLElement);
    this.toggleCursorFocus(true);
  }
}
