import { MdTemplates } from '../../contracts/mdTemplates';
import { Container, Inject, Service } from '../dependencyInjection';
import { ErrorHandler } from '../errorHandler';
import { UserPackage } from '../userPackage';
import { componentClasses } from './componentClasses';
import type {
  Component,
  ComponentClass,
  ComponentDescription,
  ContainerComponent,
} from './components/component';
import { toLiteral } from './literals';
import { type Attributes, copyTemplate, type TemplateNode } from './template';

export type Template = { type: 'json'; content: TemplateNode } | { type: 'html'; content: string };

/** Builds a template with the function `createJSON`. */
export type TemplateFactory = (createJSON: TemplateEngine['createJSON']) => TemplateNode;

/** Returns the tree of a template, or undefined if the text is markup. */
function parseTemplate(text: string): TemplateNode | undefined {
  if (!text.trim().startsWith('{')) return undefined;
  try {
    return JSON.parse(text.trim());
  } catch {
    return undefined;
  }
}

/** Finds the templates that come with the settings or as code, and renders those that are trees of components. */
@Service()
export class TemplateEngine {
  @Inject(() => MdTemplates) private readonly mdTemplates!: MdTemplates;
  @Inject(() => ErrorHandler) private readonly errorHandler!: ErrorHandler;
  @Inject(() => UserPackage) private readonly userPackage!: UserPackage;

  private readonly components = new Map<string, ComponentClass>();
  /** Templates that code has built. */
  private readonly templateCache = new Map<string, Template>();

  constructor() {
    Container.fillInjectionsOf(this);
    for (const kind of componentClasses) this.components.set(kind.getDescription().type, kind);
  }

  getComponents(): ComponentDescription[] {
    return [...this.components.values()].map((kind) => kind.getDescription());
  }

  getComponentDescription(type: string): ComponentDescription | undefined {
    return this.components.get(type)?.getDescription();
  }

  /**
   * Creates the nodes of templates that are written as code. An unknown tag becomes an HTML element of that name. The
   * children of a "mox-slot" get into the slot that its attribute `slot` names.
   */
  readonly createJSON = (
    type: string,
    attributes?: Attributes | null,
    ...children: unknown[]
  ): TemplateNode => {
    const isKnown = this.components.has(type) || type === 'mox-slot';
    const slots: Record<string, TemplateNode[]> = {};
    const add = (slotName: string, nodes: TemplateNode[]) => {
      slots[slotName] = [...(slots[slotName] ?? []), ...nodes];
    };
    for (const child of ([] as unknown[]).concat(...children)) {
      if (typeof child === 'string')
        add('default', [this.createJSON('mox-text', { text: toLiteral(child) })]);
      if (typeof child !== 'object' || child === null) continue;
      const node = child as TemplateNode;
      if (node.type === 'mox-slot') add(node.attributes?.slot, node.slots?.default ?? []);
      else add('default', [node]);
    }
    return isKnown
      ? { type, attributes: { ...attributes }, slots }
      : { type: 'mox-html', attributes: { type, attributes: { ...attributes } }, slots };
  };

  createComponent(
    node: TemplateNode,
    templatePath: readonly string[] = [],
    parent?: ContainerComponent,
  ): Component {
    const Kind = this.components.get(node.type);
    if (!Kind) throw new Error(`Unknown component type: ${node.type}`);
    return new Kind(this, parent, node, templatePath);
  }

  materialize(factory: TemplateFactory): TemplateNode {
    return factory(this.createJSON);
  }

  /** Renders a template and returns its root element. */
  render(template: TemplateNode | TemplateFactory, name: string): HTMLElement {
    const tree = typeof template === 'function' ? this.materialize(template) : template;
    const element = this.createComponent(copyTemplate(tree)).render();
    element.setAttribute('data-mox-template-name', name);
    return element;
  }

  /**
   * Returns a template of the settings. If they do not contain it, returns the template that the edition's package
   * contains as code.
   */
  getTemplate(name: string): Template | undefined {
    const text = this.mdTemplates.getTemplate(name);
    if (typeof text === 'string') {
      const tree = parseTemplate(text);
      return tree ? { type: 'json', content: tree } : { type: 'html', content: text };
    }
    const cached = this.templateCache.get(name);
    const factory = this.userPackage.getTsxTemplate(`templates/${name}`)?.default;
    if (cached || !factory) return cached;
    try {
      const built: Template = { type: 'json', content: this.materialize(factory) };
      this.templateCache.set(name, built);
      return built;
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
      return undefined;
    }
  }
}
