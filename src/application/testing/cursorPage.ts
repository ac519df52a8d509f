import { InputBlocker } from '../../contracts/inputBlocker';
import { Container } from '../../core/dependencyInjection';
import { Cursor } from '../cursor';

let isBlocked = false;

export const blockInput = (blocked: boolean): void => {
  isBlocked = blocked;
};

/** Shows a page whose links write their text into the title when they are clicked. */
export function showPage(content: string, footer = ''): void {
  document.body.innerHTML = `
    <div class="mox-page mox-active-page">
      <div class="mox-page-content" style="height: 200px; overflow: auto">${content}</div>
      <div class="mox-footer-navbar">${footer}</div>
    </div>`;
  document.title = '';
  for (const link of document.querySelectorAll('a'))
    link.addEventListener('click', () => {
      document.title += link.textContent;
    });
}

export function start(): void {
  Container.provide(InputBlocker, () => ({ isInputBlocked: () => isBlocked }));
  Container.get(Cursor).initialize();
}
