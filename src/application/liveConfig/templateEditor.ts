import { applyMixin } from '../../core/applyMixin';
import { Container, Inject } from '../../core/dependencyInjection';
import { type Component, ContainerComponent } from '../../core/templateEngine/components/component';
import { copyTemplate, type TemplateNode } from '../../core/templateEngine/template';
import { TemplateEngine } from '../../core/templateEngine/templateEngine';
import { InputProcessor } from '../../masterData/inputProcessor';
import { MdSettings } from '../../masterData/mdSettings';
import {
  type AttributeSources,
  captioned,
  colorChoices,
  describeAttributes,
  groupsOf,
  type HostAttribute,
  type HostAttributeGroup,
  iconChoices,
} from './attributeList';
import { type TreeNode, toTreeNode } from './componentTree';
import { createDrawer, type Drawer } from './drawer';
import { getObjectValue, unpackExpression } from './paths';
import { placing } from './placing';
import { rearranging } from './rearranging';
import type { BaseSettings, ComponentRef, LiveConfigEvent, ShownViewmodel } from './records';
import { COMPONENT, isOfTemplate } from './templateElements';

/** The members of `LiveConfigInterface` that the editor needs. */
export interface EditorHost {
  readonly activeViewmodel?: ShownViewmodel;
  readonly baseSettings?: BaseSettings;
  /** Changes a setting. The open pages show it at once. */
  setSettingsValue(path: string, value: unknown): void;
  /** @param afterRender if true, the event is sent when the pages show the last edit */
  emitEvent(event: LiveConfigEvent, afterRender?: boolean): void;
}

const SELECTED = 'mox-liveconfig-selected';

const operations = { ...placing, ...rearranging };
type Operations = typeof operations;

export interface TemplateEditor extends Operations {}

/** Edits a template that is a tree of components. Each edit is saved in the settings, and the pages show it at once. */
export class TemplateEditor {
  @Inject(() => TemplateEngine) readonly templateEngine!: TemplateEngine;
  @Inject(() => InputProcessor) private readonly inputProcessor!: InputProcessor;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  /** The content is changed in place by every edit. */
  readonly template: { type: 'json'; content: TemplateNode };
  /** The components of `template`. They are created again after each edit. */
  templateComponent: Component;
  /** The selected components, in the order in which they were selected. */
  selectedComponents: ComponentRef[] = [];
  undoStack: { template: TemplateNode }[];
  /** The index of the entry in `undoStack` that equals the present template. */
  undoStackIndex = 0;

  constructor(
    readonly liveConfig: EditorHost,
    readonly templateName: string,
  ) {
    Container.fillInjectionsOf(this);
    const template = this.templateEngine.getTemplate(templateName);
    if (template?.type !== 'json') throw new Error(`Template ${templateName} not found!`);
    // Edits a copy, because all pages share a template that was built by code.
    const content = copyTemplate(template.content);
    this.template = { type: 'json', content };
    this.templateComponent = this.templateEngine.createComponent(content);
    this.undoStack = [{ template: copyTemplate(content) }];
  }

  saveTemplate(): void {
    this.publish();
    const isLast = this.undoStackIndex === this.undoStack.length - 1;
    const isAvailabilityNew = this.undoStackIndex === 0 || !isLast;
    this.undoStackIndex++;
    this.undoStack.splice(this.undoStackIndex);
    this.undoStack.push({ template: copyTemplate(this.template.content) });
    if (isAvailabilityNew) this.publishAvailability();
  }

  canUndo(redo = false): boolean {
    return redo ? this.undoStackIndex < this.undoStack.length - 1 : this.undoStackIndex > 0;
  }

  undo(redo = false): void {
    if (!this.canUndo(redo)) return;
    this.undoStackIndex += redo ? 1 : -1;
    this.template.content = copyTemplate(this.undoStack[this.undoStackIndex].template);
    this.publish();
    this.selectedComponents = [];
    this.publishChange();
    this.publishAvailability();
  }

  getDrawer(): Drawer {
    const { activeViewmodel, baseSettings } = this.liveConfig;
    return createDrawer(this.templateEngine, activeViewmodel, baseSettings);
  }

  getTree(): { nodes: TreeNode[]; selectedNodes: string[] } {
    return { nodes: [toTreeNode(this.templateComponent)], selectedNodes: this.getSelectedPaths() };
  }

  /**
   * @param silent if true, the components are only marked on the page, for example on a new page, and no events are
   * sent
   */
  select(refs: readonly ComponentRef[], silent = false): void {
    const before = this.getSelectedPaths();
    this.selectedComponents = refs.map(({ path }) => ({ path }));
    const paths = this.getSelectedPaths();
    this.mark(SELECTED, (element) => paths.includes(element.getAttribute(COMPONENT) as string));
    if (silent || JSON.stringify(before) === JSON.stringify(paths)) return;
    this.liveConfig.emitEvent(this.describeAttributes());
    this.liveConfig.emitEvent({ type: 'tree-selection', selectedNodes: paths });
  }

  getAttributeGroups(): HostAttributeGroup[] {
    return groupsOf(this.getAttributes());
  }

  getAttributes(): HostAttribute[] {
    const components = this.selectedComponents
      .map(({ path }) => this.findComponent(path))
      .filter((component): component is Component => !!component);
    return describeAttributes(components, this.selectedComponents, this.getAttributeSources());
  }

  /**
   * Sets the same attributes of several components. The first attribute can name these components; otherwise, the
   * selected ones are changed. If one of them no longer exists, nothing is changed.
   */
  setAttributes(
    attributes: readonly (Pick<HostAttribute, 'name' | 'value'> & Partial<HostAttribute>)[],
  ): void {
    const targets = attributes[0]?.selectedComponents ?? this.selectedComponents;
    const components = targets.map(({ path }) => this.findComponent(path));
    if (!attributes.length || !components.length || !components.every(Boolean)) return;
    const values: Record<string, unknown> = {};
    for (const { name, value } of attributes) values[name] = value;
    for (const component of components) component?.setAttributes(copyTemplate(values));
    this.saveTemplate();
    this.liveConfig.emitEvent(this.describeAttributes(), true);
  }

  findComponent(path: string): Component | undefined {
    return getObjectValue(this.templateComponent, path) as Component | undefined;
  }

  findContainer(path: string): ContainerComponent | undefined {
    const component = this.findComponent(path);
    return component instanceof ContainerComponent ? component : undefined;
  }

  findNode(path: string): TemplateNode | undefined {
    return getObjectValue(this.template.content, path) as TemplateNode | undefined;
  }

  /** Creates the components again after the template has changed. */
  renewComponents(): void {
    this.templateComponent = this.templateEngine.createComponent(this.template.content);
  }

  /**
   * Saves an edit and reports it.
   *
   * @param isTreeNew false if all components are still in their places
   */
  finishEdit(selected: ComponentRef[], isTreeNew = true): void {
    this.selectedComponents = selected;
    this.saveTemplate();
    this.publishChange(isTreeNew);
  }

  /** Sets the class for the matching components of this template, and removes it from all other elements. */
  mark(className: string, matches: (element: Element) => boolean): void {
    for (const element of document.querySelectorAll(`.${className}`)) element.classList.remove(className);
    for (const element of document.querySelectorAll(`[${COMPONENT}]`))
      if (matches(element) && isOfTemplate(element, this.templateName)) element.classList.add(className);
  }

  warn(title: string, subTitle: string): void {
    const toCaption = (name: string) => [`templateEditor.notifications.${name}`, name];
    const notification = { type: 'warn' as const, title: toCaption(title), subTitle: toCaption(subTitle) };
    this.liveConfig.emitEvent({ type: 'notification', notification });
  }

  private publish(): void {
    this.renewComponents();
    const path = `masterData/templates/${this.templateName}`;
    this.liveConfig.setSettingsValue(path, JSON.stringify(this.template.content));
  }

  private getSelectedPaths(): string[] {
    return this.selectedComponents.map(({ path }) => path);
  }

  private describeAttributes(): LiveConfigEvent {
    const attributes = this.getAttributes();
    return { type: 'attributes', groups: groupsOf(attributes), attributes };
  }

  private publishChange(isTreeNew = true): void {
    if (isTreeNew) this.liveConfig.emitEvent({ type: 'tree', tree: this.getTree() }, true);
    this.liveConfig.emitEvent(this.describeAttributes(), true);
  }

  private publishAvailability(): void {
    const availability = { canUndo: this.canUndo(), canRedo: this.canUndo(true) };
    this.liveConfig.emitEvent({ type: 'undo-availability', ...availability }, true);
  }

  private getAttributeSources(): AttributeSources {
    const { activeViewmodel, baseSettings } = this.liveConfig;
    const iconTexts = baseSettings?.['.typeDefs']?.cssIcon?.['.values'] ?? [];
    return {
      lists: {
        color: colorChoices,
        backgroundColor: colorChoices,
        icon: () => iconChoices(iconTexts.map(unpackExpression)),
        imageRule: () => ({ options: Object.keys(this.mdSettings.getSettings('imageCapture.rules')) }),
        keyValuePairTarget: () => ({ options: Object.keys(activeViewmodel?._keyValuePairs.peek() ?? {}) }),
        dataDefinition: () => captioned(this.inputProcessor.getAllDataTypes(), 'dataDefinitions'),
      },
      viewActions: { ...activeViewmodel?.basicViewActions, ...activeViewmodel?.module.viewActions },
    };
  }
}

applyMixin(TemplateEditor.prototype, operations);
