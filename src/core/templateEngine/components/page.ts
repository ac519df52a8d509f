/*
 * Renders a whole page from four slots: three grids and a row of footer buttons. The content is
 * placed directly, while caption, information areas and buttons become named definitions, each
 * placed before the include of the header or footer module. Slot names in `getSlotDescription`
 * must match those in `renderElement`, because children are looked up by these names.
 */
import { type AttributeDescriptions, expression } from '../attributes';
import { createGridSlotHandler, renderGridSlot } from '../grid/slot';
import { createElement } from '../jsx';
import { createDefaultSlotHandler, type SlotDescription } from '../slotHandler';
import { type ComponentDescription, ContainerComponent } from './component';

/** A page. It also defines the parts that the templates of header and footer show. */
export class PageComponent extends ContainerComponent {
  static getDescription(): ComponentDescription {
    // No slot accepts a page, so it can only be the root of a template.
    return { type: 'mox-page', list: 'hidden', acceptsParent: () => false };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      caption: expression('style', 'translation', "'caption'"),
      allowNext: expression('advanced', 'boolean', 'getViewStepData($element).allValid()'),
    };
  }

  protected override describeAdvancedAttributes(): AttributeDescriptions {
    return {};
  }

  override getSlotDescription(): SlotDescription {
    const grid = { handler: createGridSlotHandler() };
    // Keeps the behaviour of the default slot handler but replaces its check of children, so that
    // only footer buttons are accepted.
    const buttons = {
      ...createDefaultSlotHandler(['left', 'right']),
      acceptsChild: (_slotName: string, { type }: { type: string }) => type === 'mox-footer-button',
    };
    return {
      'header-info': grid,
      default: grid,
      'footer-info': grid,
      'footer-navbar': { handler: buttons },
    };
  }

  protected override renderElement(): HTMLElement {
    // The page has no default for `data-bind`, so this can be undefined; spreading undefined adds
    // nothing.
    const { caption, allowNext, 'data-bind': bindings } = this.getAttributes();
    const define = (name: string, tagName: string, attributes: object, children: unknown) =>
      createElement(tagName, { 'data-mox-template-def': name, ...attributes }, children);
    const include = (template: string) => createElement('div', { 'data-mox-include': template });

    // `allowNext` comes after the template's bindings and thus replaces a binding of the same name
    // there.
    return createElement(
      'div',
      { 'data-bind': { ...bindings, allowNext: allowNext || undefined } },
      '<!-- -------- Header --------- -->',
      define('header-caption', 'span', { 'data-bind': { i18n: caption } }, 'caption'),
      define('header-info', 'div', {}, renderGridSlot(this, 'header-info')),
      include('modules/header'),
      '<!-- -------- Content --------- -->',
      createElement('div', { class: 'mox-page-content' }, renderGridSlot(this, 'default', true)),
      '<!-- -------- Footer --------- -->',
      define('footer-info', 'div', {}, renderGridSlot(this, 'footer-info')),
      define(
        'footer-navbar',
        'div',
        { 'data-mox-template-slot': this.getSlotPath('footer-navbar').join('/') },
        this.getSlots()['footer-navbar'].map((button) => button.render()),
      ),
      include('modules/footer'),
    );
  }
}
