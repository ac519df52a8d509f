import { type BindingHandler, unwrap } from 'knockout';

/** Scrolls the content of the page to an offset whenever the page is shown. */
export const scrollTo: BindingHandler = {
  init(page: Element, valueAccessor) {
    page.addEventListener('pageshow', () => {
      setTimeout(() => {
        for (const content of Array.from(page.getElementsByClassName('mox-page-content')))
          content.scrollTop = unwrap(valueAccessor());
      });
    });
  },
};
