/*
 * Shows a translated text in a `span`, with size, weight and colour as CSS classes. The key-value
 * variant reuses this rendering and only supplies another `text` expression.
 */
import { type AttributeDescriptions, attribute, expression, select } from '../attributes';
import { createElement } from '../jsx';
import { toColorClass } from '../literals';
import { Component, type ComponentDescription } from './component';

export class TextComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-text', icon: '@mat/text_fields' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      text: expression('data', 'translation', "'text'"),
      fontSize: select('style', ['l', 'xl', 'xxl']),
      bold: attribute('style', 'boolean', false),
      color: attribute('style', 'color', 'default'),
    };
  }

  protected override renderElement(): HTMLElement {
    const { text, fontSize, bold, color, style } = this.getAttributes();
    // The font size `xl` gives the class `mox-font-xl`. The template's `style` comes last and can
    // override the word break.
    return createElement('span', {
      class: [`mox-font-${fontSize}`, bold && 'mox-text-bold', toColorClass(color)],
      style: { wordBreak: 'break-word', ...style },
      'data-bind': this.getBindings({ i18n: text }),
    });
  }
}
