/*
 * Renders a canvas for drawing, with an icon beside it, in a common container. The drawing itself
 * is left to the `canvasPaint` binding, which gets the expression for the value and the `validate`
 * flag.
 */
import { type AttributeDescriptions, attribute, expression } from '../attributes';
import { createElement } from '../jsx';
import { Component, type ComponentDescription } from './component';

/** A field for a signature. */
export class CanvasComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-canvas', icon: '@mox_icons/icons_pen', list: 'advanced' };
  }

  /**
   * Width and height are numbers for the attributes of the canvas, 240 by 75 by default. The icon
   * is a plain class name here, not an expression as in the buttons.
   */
  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      value: expression('data'),
      width: attribute('data', 'number', 240),
      height: attribute('data', 'number', 75),
      validate: attribute('format', 'boolean', true),
      icon: attribute('style', 'icon?', 'mox_icons_pen'),
    };
  }

  /**
   * The style applies to the canvas, not to the container or the icon.
   */
  protected override renderElement(): HTMLElement {
    const { value, width, height, validate, icon, style } = this.getAttributes();
    return createElement(
      'div',
      { class: 'canvas-container' },
      createElement('canvas', {
        class: 'canvas-paint mox-edit',
        width,
        height,
        tabindex: '-1',
        style,
        'data-bind': this.getBindings({ canvasPaint: { value, validate } }),
      }),
      createElement('i', { class: [icon, 'mox-icon-xl'] }),
    );
  }
}
