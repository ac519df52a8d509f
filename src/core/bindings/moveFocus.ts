import { Interactor } from '../../contracts/interactor';
import { Container } from '../dependencyInjection';

/**
 * Lets a key press end in a move of the focus. The key does nothing else: Tab would go on from the new element, and
 * Enter would press it when it is a button.
 */
export function moveFocus(event: Event, elements: readonly HTMLElement[]): void {
  if (elements.length === 0) return;
  event.preventDefault();
  Container.get(Interactor).interact(() => {
    for (const element of elements) element.focus();
  });
}
