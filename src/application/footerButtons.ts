/** Presses one of the visible footer buttons, unless it is disabled. */
export function pressFooterButton(choose: (buttons: HTMLElement[]) => HTMLElement | undefined): void {
  const buttons = document.querySelectorAll<HTMLElement>('.mox-active-page .mox-footer-navbar a');
  const button = choose([...buttons].filter((button) => button.getClientRects().length > 0));
  if (button && !button.hasAttribute('disabled')) button.click();
}
