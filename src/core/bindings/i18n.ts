import { type BindingHandler, toJS, unwrap } from 'knockout';
import { LanguageModule } from '../../contracts/languageModule';
import { Container } from '../dependencyInjection';

/** Shows the text of a key, and any other text as it is. */
export const i18n: BindingHandler = {
  // Plates, messages and saved entries are shown this way too: no binding that somebody typed may come to life.
  init: () => ({ controlsDescendantBindings: true }),

  update(element: Element, valueAccessor, allBindings) {
    const key = unwrap(valueAccessor());
    if (!key && key !== 0) {
      // Else the next switch of the language would bring the old text back.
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
