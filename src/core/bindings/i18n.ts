import { type BindingHandler, toJS, unwrap } from 'knockout';
import { LanguageModule } from '../../contracts/languageModule';
import { Container } from '../dependencyInjection';

/** Shows the text that belongs to a key, in the display language. A value that is no key is shown as it is. */
export const i18n: BindingHandler = {
  // The content is never bound: plates, messages and saved entries are shown here too, and a binding that somebody has
  // typed must not run.
  init: () => ({ controlsDescendantBindings: true }),

  update(element: Element, valueAccessor, allBindings) {
    const key = unwrap(valueAccessor());
    if (!key && key !== 0) {
      // Otherwise, the next change of the language would restore the old text.
      element.removeAttribute('data-i18n');
      element.textContent = '';
      return;
    }
    const namespace = unwrap(allBindings.get('i18n-ns'));
    element.setAttribute('data-i18n', namespace ? `${namespace}.${key}` : key);
    const options = toJS(allBindings.get('i18n-options'));
    if (options && Object.keys(options).length > 0)
      element.setAttribute('data-i18n-options', JSON.stringify(options));
    Container.get(LanguageModule).translateDOMElement(element);
  },
};
