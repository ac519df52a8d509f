import { type BindingHandler, unwrap } from 'knockout';

/** On a page: plays the sound that belongs to the page's text, for as long as the page is the active one. */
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
