import { MdTemplates } from '../contracts/mdTemplates';
import { getBaseConfig } from '../contracts/mox';
import { Reporting, ReportingLevel } from '../device/reporting';
import { bindAttributeExpressions } from './bindings/markupExtensions';
import { Container, Inject } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';
import { TemplateEngine } from './templateEngine/templateEngine';
import { UserPackage } from './userPackage';
import { executeTemplates, findElements, parseMarkup } from './viewMarkup';

/** Template paths by key. Templates include them as ":key". */
export type Includes = Record<string, string>;

const SETTINGS_PREFIX = 'masterData/templates/';

const comment = (text: string): Comment => document.createComment(text);

/**
 * Builds a page from its template and the templates that this includes. The page can define parts that are shown in its
 * header and footer.
 */
export class PageBuilder {
  @Inject(() => ErrorHandler) private readonly errorHandler!: ErrorHandler;
  @Inject(() => MdTemplates) private readonly mdTemplates!: MdTemplates;
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => TemplateEngine) private readonly templateEngine!: TemplateEngine;
  @Inject(() => UserPackage) private readonly userPackage!: UserPackage;

  /** Names of the templates that were requested from the settings, even if they were not found there. */
  readonly loadedTemplates = new Set<string>();

  constructor(private readonly includes: Includes) {
    Container.fillInjectionsOf(this);
  }

  /** Returns the page as one element, or undefined if the template is missing or empty. */
  build(path: string): HTMLElement | undefined {
    const nodes = this.loadTemplate(path);
    // An empty page counts as missing, because the driver could not leave it.
    if (!nodes?.length) {
      this.report(ReportingLevel.CRITICAL, 'load', 'Template not found.', path);
      return undefined;
    }
    const page = document.createElement('div');
    page.append(...nodes);
    this.insertIncludes(page, [path]);
    executeTemplates(page);
    return page.children.length === 1 ? (page.children[0] as HTMLElement) : page;
  }

  private loadTemplate(path: string): Node[] | undefined {
    const name = path.replace(/\.html$/, '');
    if (name !== path) {
      const advice = "Template import path unnecessarily ended with '.html'. Please remove '.html'!";
      this.report(ReportingLevel.CRITICAL, 'loadTemplate', advice, path);
    }
    if (name.startsWith(SETTINGS_PREFIX)) return this.loadSettingsTemplate(name);
    const markup = this.userPackage.getTemplate(name);
    return markup === undefined ? undefined : parseMarkup(markup);
  }

  private loadSettingsTemplate(path: string): Node[] | undefined {
    const name = path.slice(SETTINGS_PREFIX.length);
    this.loadedTemplates.add(name);
    try {
      const template = this.templateEngine.getTemplate(name);
      if (template?.type === 'json') {
        const element = this.templateEngine.render(template.content, name);
        bindAttributeExpressions([element, ...findElements(element, '*')]);
        return [element];
      }
      const nodes = template && parseMarkup(template.content);
      // The text may be a tree of components with a missing comma, which is neither JSON nor markup.
      if (nodes?.length === 0 && template?.content.trim())
        throw new Error(`The template ${name} is no markup.`);
      if (getBaseConfig()?.env.type === 'LIVECONFIG') {
        for (const node of nodes ?? [])
          if (node instanceof Element) node.setAttribute('data-mox-template-name', path);
      }
      return nodes;
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
      // If the app has a template of its own, it replaces the faulty one. Otherwise, the template counts as missing.
      return this.mdTemplates.replaceFaulty([name]) ? this.loadSettingsTemplate(path) : undefined;
    }
  }

  /** @param including the templates around this one, the outermost first */
  private insertIncludes(parent: ParentNode, including: readonly string[]): void {
    for (const place of findElements(parent, '[data-mox-include]')) {
      const reference = place.getAttribute('data-mox-include') ?? '';
      const path = reference.startsWith(':') ? this.includes[reference.slice(1)] : reference;
      // The element stays as it is if the step has no template for this key.
      if (!path && reference) continue;

      const isEndless = including.includes(path);
      const nodes = isEndless ? undefined : this.loadTemplate(path);
      if (nodes) {
        this.report(ReportingLevel.NORMAL, 'insertIncludes', 'Successfully included template.', path);
        const content = document.createDocumentFragment();
        content.append(...nodes);
        this.insertIncludes(content, [...including, path]);
        place.replaceWith(
          comment(`Template-Include Start: ${path}`),
          content,
          comment(`Template-Include End: ${path}`),
        );
      } else {
        const fault = isEndless ? 'Template includes itself, skipping.' : 'Template not found, skipping.';
        this.report(ReportingLevel.CRITICAL, 'insertIncludes', fault, path);
        place.remove();
      }
    }
  }

  private report(level: ReportingLevel, method: string, text: string, path: string): void {
    this.reporting.report(level, 'application', 'core/view', method, text, [['filename', path]]);
  }
}
