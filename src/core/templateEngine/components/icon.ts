/*
 * Shows an icon as an `i` element that takes its symbol, size and colour from CSS classes.
 */
import { type AttributeDescriptions, attribute, select } from '../attributes';
import { createElement } from '../jsx';
import { toColorClass } from '../literals';
import { Component, type ComponentDescription } from './component';

export class IconComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-icon', icon: '@mat/insert_emoticon' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      icon: attribute('style', 'icon', 'mox_icons_smiley_happy'),
      iconSize: select('style', ['s', 'l', 'xl', 'xxl', 'xxxl'], 'l'),
      color: attribute('style', 'color', 'default'),
    };
  }

  protected override renderElement(): HTMLElement {
    const { icon, iconSize, color, style } = this.getAttributes();
    // The attribute `class` is an expression, so `getBindings` puts it into `data-bind` and only
    // the fixed classes stand here. With the default size, one of them is `mox-icon-l`.
    return createElement('i', {
      class: [icon, `mox-icon-${iconSize}`, toColorClass(color)],
      style,
      'data-bind': this.getBindings(),
    });
  }
}
