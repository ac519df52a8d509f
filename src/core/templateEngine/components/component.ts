import { type AttributeDescriptions, attribute, expression, getDefaults } from '../attributes';
import { mergeBindings } from '../jsx';
import type { SlotDescription, SlotHandler } from '../slotHandler';
import type { Attributes, Point, TemplateNode } from '../template';
import type { TemplateEngine } from '../templateEngine';

/** Describes a kind of component for the template editor. */
export interface ComponentDescription {
  type: string;
  icon?: string;
  /** The editor's list that contains the component; the general one if missing. */
  list?: 'keyValuePairs' | 'advanced' | 'hidden';
  /** Returns false if the component must not be in this slot. */
  acceptsParent?(container: ContainerComponent, slotName: string): boolean;
}

export interface ComponentClass {
  new (
    engine: TemplateEngine,
    parent: ContainerComponent | undefined,
    template: TemplateNode,
    templatePath: readonly string[],
  ): Component;
  getDescription(): ComponentDescription;
}

/** Makes the elements of one node of a template. */
export abstract class Component {
  /** The attributes that the node had when this component was created. Later edits only change the node. */
  readonly attributes: Attributes;

  /**
   * @param template the node itself, not a copy
   * @param templatePath the way to the node: "slots", slot name and index for each level
   */
  constructor(
    readonly engine: TemplateEngine,
    readonly parent: ContainerComponent | undefined,
    readonly template: TemplateNode,
    readonly templatePath: readonly string[],
  ) {
    this.attributes = { ...template.attributes };
  }

  protected abstract renderElement(): HTMLElement;

  /** The attributes that only this kind of component has. */
  protected describeOwnAttributes(): AttributeDescriptions {
    return {};
  }

  protected describeAdvancedAttributes(): AttributeDescriptions {
    return {
      class: expression('advanced', 'string'),
      'data-bind': attribute('advanced', 'object', {}),
      style: attribute('advanced', 'style', {}),
    };
  }

  /** Returns the handler of the slot that contains this component, or undefined for the root. */
  getParentSlotHandler(): SlotHandler | undefined {
    return this.parent?.getSlotDescription()[this.getParentSlotName()]?.handler;
  }

  getParentSlotName(): string {
    return this.templatePath[this.templatePath.length - 2];
  }

  getAttributeDescription(): AttributeDescriptions {
    return {
      ...this.describeOwnAttributes(),
      ...this.getParentSlotHandler()?.childHooks?.getAttributeDescription.call(this),
      ...this.describeAdvancedAttributes(),
    };
  }

  getAttributes(): Attributes {
    return { ...getDefaults(this.getAttributeDescription()), ...this.attributes };
  }

  /**
   * Returns the content of the attribute "data-bind". The bindings of the component itself override those of the
   * template.
   */
  protected getBindings(own: Attributes = {}): Attributes {
    const attributes = this.getAttributes();
    return mergeBindings(attributes['data-bind'], { class: attributes.class, ...own });
  }

  /** Changes the attributes of the node in the template. The member `attributes` of this component stays the same. */
  setAttributes(values: Attributes): void {
    const attributes = { ...this.template.attributes, ...values };
    this.template.attributes = attributes;
    this.getParentSlotHandler()?.childHooks?.setAttributes.call(this, {
      ...getDefaults(this.getAttributeDescription()),
      ...attributes,
    });
  }

  render(): HTMLElement {
    const own = this.renderElement();
    const element = this.getParentSlotHandler()?.childHooks?.renderElement.call(this, own) ?? own;
    element.setAttribute('data-mox-template-component', this.templatePath.join('/'));
    return element;
  }
}

/**
 * A component with slots for other components. They are created together with this one. If the template changes later,
 * they stay the same.
 */
export abstract class ContainerComponent extends Component {
  readonly slots: Record<string, Component[]> = {};

  constructor(...values: ConstructorParameters<ComponentClass>) {
    super(...values);
    for (const [name, nodes] of Object.entries(this.template.slots ?? {}))
      this.slots[name] = nodes.map((node, index) =>
        this.engine.createComponent(node, [...this.getSlotPath(name), String(index)], this),
      );
  }

  abstract getSlotDescription(): SlotDescription;

  getSlotPath(slotName: string): string[] {
    return [...this.templatePath, 'slots', slotName];
  }

  getSlots(): Record<string, Component[]> {
    const slots: Record<string, Component[]> = {};
    for (const name of Object.keys(this.getSlotDescription())) slots[name] = [];
    return { ...slots, ...this.slots };
  }

  /**
   * Adds a node at a point of the page. Returns its index, or undefined if there is no such slot.
   *
   * @param grabOffset the point of the node at which the user holds it
   */
  addChildAtPoint(
    slotName: string,
    node: TemplateNode,
    slotElement: HTMLElement,
    point: Point,
    grabOffset?: Point,
  ): number | undefined {
    const handler = this.prepareSlot(slotName);
    return handler?.addChildAtPoint.call(this, slotName, node, slotElement, point, grabOffset);
  }

  /** Adds nodes after a child. Returns their indexes. */
  addChildrenAfterIndex(slotName: string, nodes: TemplateNode[], index: number): number[] | undefined {
    return this.prepareSlot(slotName)?.addChildrenAfterIndex.call(this, slotName, nodes, index);
  }

  /** Removes a child and returns its node. */
  removeChild(slotName: string, index: number): TemplateNode | undefined {
    return this.findHandlerOfChild(slotName, index)?.removeChild.call(this, slotName, index);
  }

  /** Moves a child to a point of the page. Returns its new index. */
  moveChild(
    slotName: string,
    index: number,
    slotElement: HTMLElement,
    point: Point,
    grabOffset?: Point,
  ): number | undefined {
    const handler = this.findHandlerOfChild(slotName, index);
    if (!handler) return undefined;
    if (handler.moveChild) return handler.moveChild.call(this, slotName, index, slotElement, point);
    const node = handler.removeChild.call(this, slotName, index);
    return handler.addChildAtPoint.call(this, slotName, node, slotElement, point, grabOffset);
  }

  /** Returns copies of children, which can be added elsewhere. */
  copyChildren(slotName: string, indexes: readonly number[]): TemplateNode[] {
    const handler = this.template.slots?.[slotName] && this.getSlotDescription()[slotName]?.handler;
    return handler ? handler.copyChildren.call(this, slotName, indexes) : [];
  }

  private prepareSlot(slotName: string): SlotHandler | undefined {
    const handler = this.getSlotDescription()[slotName]?.handler;
    if (handler && !this.template.slots?.[slotName])
      this.template.slots = { ...this.template.slots, [slotName]: [] };
    return handler;
  }

  private findHandlerOfChild(slotName: string, index: number): SlotHandler | undefined {
    const hasChild = index < (this.template.slots?.[slotName]?.length ?? 0);
    return hasChild ? this.getSlotDescription()[slotName]?.handler : undefined;
  }
}
