import type { BaseVm } from '../baseVm';

/** Moves the focus. The element with the focus gets typed and scanned texts. */
export const focus = {
  /** Focuses the element of an event, which also opens the keyboard. */
  setActive(_data: unknown, event: Event): true {
    const element = event.currentTarget as HTMLElement | null;
    this.interactor.interact(() => element?.focus());
    return true;
  },

  /** Focuses the element with this `tabindex`. Returns false if there is no such element. */
  setFocus(tabIndex: number | string): boolean {
    const element = document.querySelector<HTMLElement>(`[tabindex="${Number(tabIndex)}"]`);
    if (element) this.interactor.interact(() => element.focus());
    return !!element;
  },

  blur(_data?: unknown, event?: Event): true {
    const element = event ? event.target : document.activeElement;
    if (element instanceof HTMLElement && element !== document.body) element.blur();
    return true;
  },
} satisfies ThisType<BaseVm>;
