import { type BindingHandler, unwrap } from 'knockout';

/**
 * Plays the sound that the settings have for a dialog, while its page is active. The value is the text of the dialog.
 * Only for the root element of a page.
 */
export const dialogSound: BindingHandler = {
  init(page: Element, valueAccessor, _allBindings, _viewModel, { $root }) {
    let text: unknown;
    page.addEventListener('pageactive', () => {
      text = unwrap(valueAccessor());
      $root.playDialogSound(text);
    });
    page.addEventListener('pagehide', () => $root.stopDialogSound(text));
  },
};
