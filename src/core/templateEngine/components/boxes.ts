/*
 * Provides two containers that place their children through the same grid slot and differ in the
 * elements and classes around it. The attributes described here come back from `getAttributes`
 * when the element is rendered.
 */
import { type AttributeDescriptions, attribute, select } from '../attributes';
import { createGridSlotHandler, renderGridSlot } from '../grid/slot';
import { createElement } from '../jsx';
import { toColorClass } from '../literals';
import type { SlotDescription } from '../slotHandler';
import { type ComponentDescription, ContainerComponent } from './component';

/**
 * The keys are also the choices that the editor offers, in this order. The first one is the
 * default, so a box without a type is a "textbox" and gets the class "mox-text-box".
 */
const BOX_CLASSES: Record<string, string> = { textbox: 'mox-text-box', dialog: 'mox-dialog' };

/** A box that separates its content from the rest of the page. */
export class BoxComponent extends ContainerComponent {
  static getDescription(): ComponentDescription {
    return { type: 'mox-box', icon: '@mat/crop_free' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return { type: select('style', Object.keys(BOX_CLASSES)) };
  }

  override getSlotDescription(): SlotDescription {
    return { default: { handler: createGridSlotHandler() } };
  }

  protected override renderElement(): HTMLElement {
    // `type` is the chosen look of the box here, not the component type "mox-box" from the
    // description.
    const { type, style } = this.getAttributes();
    const box = createElement(
      'div',
      { class: BOX_CLASSES[type], style, 'data-bind': this.getBindings() },
      renderGridSlot(this),
    );
    // Style and bindings belong to the inner box; the outer element only adds the content class.
    return createElement('div', { class: 'mox-content' }, box);
  }
}

/**
 * A plain grid without a frame, whose one own attribute is the background colour.
 */
export class GridComponent extends ContainerComponent {
  static getDescription(): ComponentDescription {
    return { type: 'mox-grid', icon: '@mat/grid_view' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return { backgroundColor: attribute('style', 'backgroundColor', 'default') };
  }

  override getSlotDescription(): SlotDescription {
    return { default: { handler: createGridSlotHandler() } };
  }

  protected override renderElement(): HTMLElement {
    const { backgroundColor, style } = this.getAttributes();
    return createElement(
      'div',
      { class: [toColorClass(backgroundColor, '-bg')], style, 'data-bind': this.getBindings() },
      renderGridSlot(this),
    );
  }
}
