/*
 * Renders the form fields of a template: input, textarea, select and combobox. Each class declares
 * its attributes with their defaults, and its `renderElement` turns the result of `getAttributes`
 * into bindings. Expressions are held as text, so plain text such as a definition needs quotes,
 * while expression attributes are passed on as they are. `renderElement` must read its values
 * through `getAttributes`, because the key-value classes override that method to replace the bound
 * attribute with their own expression.
 */
import { type AttributeDescriptions, attribute, expression, select } from '../attributes';
import { createElement, mergeBindings } from '../jsx';
import { quote } from '../literals';
import type { Attributes } from '../template';
import { Component, type ComponentDescription } from './component';

const enable = () => expression('advanced', 'boolean', 'true');
const placeholder = () => expression('style', 'translation', "''");
const autofocus = () => attribute('style', 'boolean', false);
const inputType = () => select('data', ['text', 'number', 'tel']);
/**
 * The attributes for checking a typed text. `getCheckOptions` hands them to the binding; the
 * select has no typed text and does without them.
 */
const checks = (): AttributeDescriptions => ({
  dataDefinition: attribute('format', 'dataDefinition?'),
  optional: expression('format', 'boolean'),
  validate: attribute('format', 'boolean', true),
});

/** Returns the expression for a placeholder. `hint` is an expression too, and its value may be undefined. */
const translatePlaceholder = (hint: string): string => (hint ? `'[placeholder]' + ((${hint}) || '')` : '');

const whenSet = (isSet: unknown): string => (isSet ? 'true' : '');

/** Returns the options of the binding `checkedTextInput`. */
function getCheckOptions(attributes: Attributes): Attributes {
  // `bindings` is an object even if the template has no `data-bind`, since the description of that
  // attribute has `{}` as its default.
  const { dataDefinition, validate, optional, value, 'data-bind': bindings } = attributes;
  // The definition is plain text and becomes an expression through the quotes. A missing one is
  // not quoted, as it would then look like a definition.
  const definition = dataDefinition && quote(dataDefinition);
  const own = { dataDefinition: definition, validate, optional, data: value };
  return mergeBindings(bindings.checkedTextInput, own);
}

/**
 * Returns the binding for the text of a field. The text is only checked if the template contains a definition or
 * options for the check.
 */
function bindText(attributes: Attributes): Attributes {
  const { dataDefinition, value, 'data-bind': bindings } = attributes;
  if (dataDefinition) return { checkedTextInput: getCheckOptions(attributes) };
  if (!bindings.checkedTextInput) return { value };
  // Only `data` is added to the options of the template. In this function, `optional` and
  // `validate` therefore take effect only together with a definition.
  return { checkedTextInput: mergeBindings(bindings.checkedTextInput, { data: value }) };
}

export class InputComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-input', icon: '@mat/text_fields', list: 'advanced' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      value: expression('data'),
      type: inputType(),
      placeholder: placeholder(),
      ...checks(),
      scannable: attribute('format', 'boolean', false),
      autofocus: autofocus(),
      enable: enable(),
    };
  }

  /**
   * Unlike the textarea and the combobox, the input gets the binding `checkedTextInput` even
   * without a definition or options.
   */
  protected override renderElement(): HTMLElement {
    const attributes = this.getAttributes();
    const { value, type, scannable, style } = attributes;
    // Both members are source text of functions for the binding `focus`. With the value `name`,
    // the first one contains `{ setResult: name }`. The fallback `false` keeps this object literal
    // valid if there is no value.
    const scanner = {
      in: `function() { $root.enableScanner({ setResult: ${value || false} }); }`,
      out: 'function() { $root.disableScanner(); }',
    };
    return createElement('input', {
      type,
      class: 'mox-edit',
      style: { textAlign: 'inherit', ...style },
      'data-bind': this.getBindings({
        valueUpdate: "'input'",
        enable: attributes.enable,
        checkedTextInput: getCheckOptions(attributes),
        i18n: translatePlaceholder(attributes.placeholder),
        autofocus: whenSet(attributes.autofocus),
        ...(scannable && { focus: scanner }),
      }),
    });
  }
}

export class TextareaComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-textarea', icon: '@mat/text_fields', list: 'advanced' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      value: expression('data'),
      rows: attribute('style', 'number', 2),
      placeholder: placeholder(),
      ...checks(),
      autofocus: autofocus(),
      enable: enable(),
    };
  }

  /**
   * `bindText` supplies either `value` or `checkedTextInput`, never both. In Knockout,
   * `valueUpdate` makes the `value` binding write back on each input event instead of waiting for
   * the change event.
   */
  protected override renderElement(): HTMLElement {
    const attributes = this.getAttributes();
    return createElement('textarea', {
      rows: attributes.rows,
      class: 'mox-edit',
      style: { textAlign: 'inherit', ...attributes.style },
      'data-bind': this.getBindings({
        valueUpdate: "'input'",
        enable: attributes.enable,
        i18n: translatePlaceholder(attributes.placeholder),
        ...bindText(attributes),
        autofocus: whenSet(attributes.autofocus),
      }),
    });
  }
}

export class SelectComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-select', icon: '@mat/list', list: 'advanced' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      selectedValue: expression('data'),
      options: expression('data', 'array'),
      optionsValue: expression('data'),
      optionsText: expression('data'),
      placeholder: expression('style', 'translation'),
      enable: enable(),
    };
  }

  /**
   * A select element has no placeholder of its own, so the text goes to Knockout's
   * `optionsCaption`, which adds an entry before the options. Choosing that entry sets the
   * selected value to undefined.
   */
  protected override renderElement(): HTMLElement {
    const { selectedValue, options, optionsValue, optionsText, style, ...others } = this.getAttributes();
    return createElement('select', {
      class: 'mox-edit',
      style: { width: '100%', ...style },
      'data-bind': this.getBindings({
        value: selectedValue,
        options,
        optionsValue,
        optionsText,
        optionsCaption: others.placeholder,
        enable: others.enable,
      }),
    });
  }
}

export class ComboboxComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-combobox', icon: '@mat/list', list: 'advanced' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      value: expression('data'),
      selectedValue: expression('data'),
      type: inputType(),
      data: expression('data', 'array'),
      placeholder: placeholder(),
      ...checks(),
      autofocus: autofocus(),
      enable: enable(),
    };
  }

  protected override renderElement(): HTMLElement {
    const attributes = this.getAttributes();
    // The whole configuration goes into the single binding `combobox`, because the element is only
    // a `div`. `type` is plain text and needs quotes; the placeholder is passed on without the
    // prefix that input and textarea give it.
    const combobox = {
      placeholder: attributes.placeholder,
      selectedValue: attributes.selectedValue,
      data: attributes.data,
      inputType: quote(attributes.type),
      enable: attributes.enable,
      ...bindText(attributes),
      autofocus: whenSet(attributes.autofocus),
    };
    // The input inside the combobox is checked, not this element.
    const { checkedTextInput: _, ...bindings } = this.getBindings({ combobox });
    return createElement('div', {
      class: 'combobox',
      style: { width: '100%', ...attributes.style },
      'data-bind': bindings,
    });
  }
}
