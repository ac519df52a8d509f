import { type AttributeDescriptions, attribute, expression, select } from '../attributes';
import { stringifyDataBind } from '../jsx';
import { toLiteral } from '../literals';
import type { Attributes } from '../template';
import { CanvasComponent } from './canvas';
import { CheckBoxComponent, OptionComponent } from './choices';
import type { Component, ComponentClass, ComponentDescription } from './component';
import { ComboboxComponent, InputComponent, SelectComponent, TextareaComponent } from './inputs';
import { TextComponent } from './text';

interface PairKind {
  type: string;
  icon: string;
  /** The attribute that gets its value from the key-value pair, and other attributes that then have no effect. */
  replaced: [bound: string, ...others: string[]];
  /** The type of the value, or a list of types to choose from. */
  valueType: string | string[];
  /** Whether the editor offers an initial value for pairs without a value. */
  canBeginWithValue?: true;
  /** The conversion that the view model applies to the stored value. */
  transformer?: string;
}

/** Display formats by type. Values of these types are stored in another format. */
const DISPLAY_FORMATS: Record<string, string> = {
  date: 'DD.MM.YYYY',
  time: 'HH:mm',
  dateTime: 'DD.MM.YYYY HH:mm',
  duration: 'hh:mm',
};

const PLAIN_TYPES = ['text', 'decimal'];
const ALL_TYPES = [...PLAIN_TYPES, ...Object.keys(DISPLAY_FORMATS)];

/** Returns a class of components that show or edit a key-value pair of the view model. */
// biome-ignore lint/suspicious/noExplicitAny: TypeScript requires this form if the base class is a parameter
function bindPair(BaseKind: new (...values: any[]) => Component, kind: PairKind): ComponentClass {
  const { type, icon, replaced, valueType, canBeginWithValue, transformer } = kind;
  const hasChoice = Array.isArray(valueType);

  abstract class PairComponent extends BaseKind {
    static getDescription(): ComponentDescription {
      return { type, icon, list: 'keyValuePairs' };
    }

    protected override describeOwnAttributes(): AttributeDescriptions {
      const format = DISPLAY_FORMATS[this.attributes.keyValuePairType];
      const own = super.describeOwnAttributes();
      for (const name of replaced) delete own[name];
      return {
        keyValuePairTarget: attribute('keyValuePair', 'keyValuePairTarget'),
        keyValuePairKey: attribute('keyValuePair', 'string'),
        ...(hasChoice && { keyValuePairType: select('keyValuePair', valueType) }),
        ...(canBeginWithValue && { initialValue: expression('keyValuePair', 'string') }),
        ...(hasChoice && format && { displayFormat: attribute('style', 'string', format) }),
        ...own,
      };
    }

    override getAttributes(): Attributes {
      const attributes = super.getAttributes();
      for (const name of replaced) attributes[name] ??= '';
      const chosen = hasChoice ? attributes.keyValuePairType : valueType;
      const { keyValuePairTarget, keyValuePairKey, displayFormat, initialValue } = attributes;
      const values = [keyValuePairTarget, keyValuePairKey, chosen].map(toLiteral);
      const options = {
        ...(DISPLAY_FORMATS[chosen] && { transformer: toLiteral(chosen), format: toLiteral(displayFormat) }),
        ...(transformer && { transformer: toLiteral(transformer) }),
        ...(canBeginWithValue && { initialValue }),
      };
      if (canBeginWithValue || transformer) values.push(`{ ${stringifyDataBind(options)} }`);
      return { ...attributes, [replaced[0]]: `$root.getKeyValuePairObservable(${values.join(', ')})` };
    }
  }
  // The cast is safe: `PairComponent` inherits the members that it does not define.
  return PairComponent as unknown as ComponentClass;
}

export const KvpTextComponent = bindPair(TextComponent, {
  type: 'mox-kvp-text',
  icon: '@mat/text_fields',
  replaced: ['text'],
  valueType: ALL_TYPES,
  canBeginWithValue: true,
});

export const KvpInputComponent = bindPair(InputComponent, {
  type: 'mox-kvp-input',
  icon: '@mat/text_fields',
  replaced: ['value'],
  valueType: ALL_TYPES,
  canBeginWithValue: true,
});

export const KvpTextareaComponent = bindPair(TextareaComponent, {
  type: 'mox-kvp-textarea',
  icon: '@mat/text_fields',
  replaced: ['value'],
  valueType: 'text',
  canBeginWithValue: true,
});

export const KvpSelectComponent = bindPair(SelectComponent, {
  type: 'mox-kvp-select',
  icon: '@mat/list',
  replaced: ['selectedValue', 'optionsValue', 'optionsText'],
  valueType: PLAIN_TYPES,
});

export const KvpComboboxComponent = bindPair(ComboboxComponent, {
  type: 'mox-kvp-combobox',
  icon: '@mat/list',
  replaced: ['value', 'selectedValue'],
  valueType: PLAIN_TYPES,
  canBeginWithValue: true,
});

export const KvpCheckBoxComponent = bindPair(CheckBoxComponent, {
  type: 'mox-kvp-checkbox',
  icon: '@mat/check_box',
  replaced: ['value'],
  valueType: 'boolean',
});

export const KvpOptionComponent = bindPair(OptionComponent, {
  type: 'mox-kvp-option',
  icon: '@mat/radio_button_checked',
  replaced: ['value'],
  valueType: PLAIN_TYPES,
  canBeginWithValue: true,
});

export const KvpCanvasComponent = bindPair(CanvasComponent, {
  type: 'mox-kvp-canvas',
  icon: '@mox_icons/icons_pen',
  replaced: ['value'],
  valueType: 'imageList',
  transformer: 'imageUri',
});
