import { type BindingHandler, unwrap } from 'knockout';

/** Plays the sound for the text of a page while the page is active. Only for the root element of a page. */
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
