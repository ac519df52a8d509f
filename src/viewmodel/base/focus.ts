import type { BaseVm } from '../baseVm';

/** The element that gets what is typed and scanned. */
export const focus = {
  /** The keyboard opens too. */
  setActive(_data: unknown, event: Event): true {
    const element = event.currentTarget as HTMLElement | null;
    this.interactor.interact(() => element?.focus());
    return true;
  },

  /** Tells whether there is an element with this index. */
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
