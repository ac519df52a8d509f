/*
 * Provides the two components for free markup: one refers to another template by name, the other
 * makes an element of a chosen type with children. Both drop the advanced attributes, so the
 * descriptions offer no `class`, `style` or `data-bind` for them.
 */
import { type AttributeDescriptions, attribute } from '../attributes';
import { createElement } from '../jsx';
import { createDefaultSlotHandler, type SlotDescription } from '../slotHandler';
import { Component, type ComponentDescription, ContainerComponent } from './component';

/** Includes another template. */
export class IncludeComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-include', icon: '@mat/insert_drive_file', list: 'advanced' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return { template: attribute('data', 'string') };
  }

  protected override describeAdvancedAttributes(): AttributeDescriptions {
    return {};
  }

  /**
   * `render` marks the element returned here with the path of the component. The outer `div`
   * carries that mark, apart from the inner one with the include.
   */
  protected override renderElement(): HTMLElement {
    const { template } = this.getAttributes();
    return createElement('div', {}, createElement('div', { 'data-mox-include': template || undefined }));
  }
}

/** Any HTML element. */
export class HTMLComponent extends ContainerComponent {
  static getDescription(): ComponentDescription {
    return { type: 'mox-html', icon: '@imf/iconhtml-five', list: 'advanced' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return { type: attribute('data', 'string', 'div'), attributes: attribute('data', 'object', {}) };
  }

  protected override describeAdvancedAttributes(): AttributeDescriptions {
    return {};
  }

  override getSlotDescription(): SlotDescription {
    return { default: { handler: createDefaultSlotHandler() } };
  }

  protected override renderElement(): HTMLElement {
    const { type, attributes } = this.getAttributes();
    // The slot path comes after the template's attributes, so they cannot replace it. For a node
    // at `slots/default/2` it is `slots/default/2/slots/default`.
    return createElement(
      type,
      { ...attributes, 'data-mox-template-slot': this.getSlotPath('default').join('/') },
      this.getSlots().default.map((child) => child.render()),
    );
  }
}
