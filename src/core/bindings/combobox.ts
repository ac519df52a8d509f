/*
 * Turns an element into a text field with a list. The options of the binding feed a
 * `ComboboxModel`, the template becomes the content of the element, and this content is bound to
 * the model in a child context.
 */
import { applyBindingsToDescendants, type BindingHandler, unwrap, utils } from 'knockout';
import { findElements } from '../viewMarkup';
import { ComboboxModel } from './comboboxModel';
import { comboboxTemplate } from './comboboxTemplate';
import { computedUntilRemoved } from './lifetime';
import { bindAttributeExpressions } from './markupExtensions';

/** A text input with a list of records to choose from. */
export const combobox: BindingHandler = {
  init(element: Element, valueAccessor, _allBindings, _viewModel, context) {
    const getOptions = computedUntilRemoved(element, () => unwrap(valueAccessor()) ?? {});
    const model = new ComboboxModel(element, getOptions);
    const options = getOptions();
    // These places are filled once, before the markup exists, so later changes of these options
    // have no effect on it.
    const places: Record<string, string> = {
      inputBinding:
        (model.opCheckedTextInput() ? 'checkedTextInput: $data.opCheckedTextInput' : 'value: $data.value') +
        (unwrap(options.autofocus) ? ", autofocus: ''" : ''),
      readOnly: unwrap(options.readOnly) ? 'readOnly' : '',
    };
    const template: string = unwrap(options.comboboxTemplate) ?? comboboxTemplate;
    utils.setHtml(
      element,
      template.replace(/\$\$(inputBinding|readOnly)\$\$/g, (_, name) => places[name]),
    );
    bindAttributeExpressions(findElements(element, '*'));
    applyBindingsToDescendants(context.createChildContext(model), element);
    // Otherwise, Knockout would bind the new content again, with the outer context.
    return { controlsDescendantBindings: true };
  },
};
