import type { BindingHandler } from 'knockout';
import { Interactor } from '../../contracts/interactor';
import { Container } from '../dependencyInjection';
import { onPageEvent } from './lifetime';

/** Moves the focus to the element whenever its page is shown. With `false`, it does nothing. */
export const autofocus: BindingHandler = {
  init(element: HTMLElement, valueAccessor) {
    if (valueAccessor() === false) return;
    onPageEvent(element, 'pageshow', () => Container.get(Interactor).interact(() => element.focus()));
  },
};
