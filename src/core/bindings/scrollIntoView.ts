import { type BindingHandler, unwrap } from 'knockout';
import { getChromiumVersion } from '../webView';

function scroll(element: Element): void {
  const { major = 0 } = getChromiumVersion() ?? {};
  if (major >= 61) {
    element.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    return;
  }
  const { bottom } = element.getBoundingClientRect();
  if (bottom < 0) element.scrollIntoView(true);
  else if (bottom > window.innerHeight) element.scrollIntoView(false);
}

/** Scrolls the element into view when the flag is set. */
export const scrollIntoView: BindingHandler = {
  update(element: Element, valueAccessor) {
    if (!unwrap(valueAccessor())) return;
    // The page is laid out only after the first frame.
    requestAnimationFrame(() => requestAnimationFrame(() => scroll(element)));
  },
};
