/*
 * Renders buttons as links whose behaviour lies in their `data-bind` attribute. Click actions
 * chosen in the editor are a list, which is turned into the source of a function; a click that is
 * already an expression is used unchanged. Both classes pass their own bindings to `getBindings`,
 * which supplies the value of the attribute.
 */
import { type AttributeDescriptions, attribute, expression } from '../attributes';
import { createElement } from '../jsx';
import { toColorClass, toLiteral } from '../literals';
import { Component, type ComponentDescription } from './component';

/** Returns the expression of a click handler. `click` is a list of view actions, or already an expression. */
const toHandler = (click: unknown): unknown =>
  Array.isArray(click) ? `function() { $root.executeViewActions(${toLiteral(click)}); }` : click;

/**
 * A button with an icon and a translated caption, each in an element of its own within the link.
 */
export class ButtonComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-button', icon: '@mat/touch_app', list: 'advanced' };
  }

  /**
   * Defaults of expressions are source text, so the caption has quotes within the quotes:
   * `'caption'` is a string literal, while `true` is evaluated as a boolean. `click` starts as an
   * empty list, for which the handler runs no actions. The colours are plain names, not
   * expressions.
   */
  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      caption: expression('style', 'translation', "'caption'"),
      click: attribute('data', 'actions', []),
      enable: expression('data', 'boolean', 'true'),
      icon: expression('style', 'icon?'),
      iconCenter: attribute('style', 'boolean', false),
      inline: attribute('style', 'boolean', false),
      color: attribute('style', 'color', 'default'),
      backgroundColor: attribute('style', 'backgroundColor', 'default'),
    };
  }

  /**
   * Flags that are false leave `false` in the class list, so `createElement` must accept such
   * entries. The icon is an expression and therefore has to be bound, while the colour classes are
   * fixed when the element is created.
   */
  protected override renderElement(): HTMLElement {
    const attributes = this.getAttributes();
    const { caption, icon, inline, iconCenter, color, backgroundColor, style, click, enable } = attributes;
    return createElement(
      'a',
      {
        class: [
          'mox-btn',
          inline && 'mox-btn-inline-edit',
          iconCenter && 'mox-btn-icon-center',
          toColorClass(color),
          toColorClass(backgroundColor, '-bg'),
        ],
        style,
        'data-bind': this.getBindings({ click: toHandler(click), enable }),
      },
      createElement('i', { 'data-bind': { class: icon } }),
      createElement('span', { 'data-bind': { i18n: caption } }),
    );
  }
}

/** A cell of the page's navigation bar. */
export class FooterButtonComponent extends Component {
  static getDescription(): ComponentDescription {
    return {
      type: 'mox-footer-button',
      icon: '@mat/touch_app',
      list: 'advanced',
      // Restricts the component to one slot of the page; both the type of the parent and the name
      // of the slot have to match.
      acceptsParent: ({ template }, slotName) => template.type === 'mox-page' && slotName === 'footer-navbar',
    };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      click: attribute('data', 'actions', []),
      enable: expression('data', 'boolean', 'true'),
      visible: expression('data', 'boolean', 'true'),
      attr: expression('data'),
      icon: expression('style', 'icon?'),
    };
  }

  protected override renderElement(): HTMLElement {
    const { click, enable, visible, attr, icon, style } = this.getAttributes();
    // The link has no child elements, so the icon class is bound to the link itself through `css`.
    // `attr` lets the template bind further HTML attributes.
    const own = { visible, enable, click: toHandler(click), css: icon, attr };
    return createElement('a', { style, 'data-bind': this.getBindings(own) });
  }
}
