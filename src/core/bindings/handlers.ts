import type { BindingContext, BindingHandler } from 'knockout';
import { callOnOwner } from './markupExtensions';

export const ENTER = 13;
export const TAB = 9;

export function onKeys(
  element: HTMLElement,
  keyCodes: readonly number[],
  listener: (event: KeyboardEvent) => void,
): void {
  element.addEventListener('keydown', (event) => {
    if (keyCodes.includes(event.keyCode)) listener(event);
  });
}

/** Dispatches the event "input", as a form field does after a change. */
export const dispatchInputEvent = (element: Element): boolean =>
  element.dispatchEvent(new Event('input', { bubbles: true }));

type Handler = (data: unknown, event: Event) => unknown;

export const callHandler = (handler: Handler, { $data }: BindingContext, event: Event): unknown =>
  handler.call($data, $data, event);

/** Returns a binding that calls its handler when one of the keys is pressed. */
export const keyBinding = (...keyCodes: number[]): BindingHandler<Handler> => ({
  preprocess: callOnOwner,
  init(element, valueAccessor, _allBindings, _viewModel, context) {
    onKeys(element, keyCodes, (event) => callHandler(valueAccessor(), context, event));
  },
});
