/*
 * Provides the components that divide or space out content: a horizontal line and an empty block
 * with an adjustable height.
 */
import { type AttributeDescriptions, attribute, normalizeLength } from '../attributes';
import { createElement } from '../jsx';
import type { Attributes } from '../template';
import { Component, type ComponentDescription } from './component';

export class HRComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-hr', icon: '@code/horizontal-rule' };
  }

  protected override renderElement(): HTMLElement {
    return createElement('hr', { style: this.getAttributes().style, 'data-bind': this.getBindings() });
  }
}

export class SpacerComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-spacer', icon: '@mat/space_bar' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return { height: attribute('style', 'string', '1em') };
  }

  /**
   * Normalizes the height only if it differs from the one at creation, which is `1em` if the node
   * had none. An empty or unchanged height goes to the base class as given.
   */
  override setAttributes(values: Attributes): void {
    const { height } = values;
    const isNew = height && height !== this.getAttributes().height;
    super.setAttributes(isNew ? { ...values, height: normalizeLength(height) } : values);
  }

  protected override renderElement(): HTMLElement {
    const { style, height } = this.getAttributes();
    // `height` follows the spread, so it wins over a height in the template's `style`.
    return createElement('div', { style: { ...style, height }, 'data-bind': this.getBindings() });
  }
}
