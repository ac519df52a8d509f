import type { BindingHandler } from 'knockout';
import { callHandler } from './handlers';
import { callOnOwner } from './markupExtensions';

/** Calls a handler when a hardware key that triggers the camera is pressed. Only for the root element of a page. */
export const cameraTrigger: BindingHandler = {
  preprocess: callOnOwner,
  init(page: Element, valueAccessor, _allBindings, _viewModel, context) {
    page.addEventListener('hwkeydown', (event) => {
      const keys: string[] = context.$root.getSettings('hardware.config.camera.triggerKeys') ?? [];
      if (keys.includes((event as CustomEvent).detail.symbolicKeyName))
        callHandler(valueAccessor(), context, event);
    });
  },
};
