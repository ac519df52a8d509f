/*
 * Collects what an edition's package brings along and hands it out by name. The package calls the
 * functions at the end, which pass their values on to the `UserPackage` of the container.
 * Templates, workflows and modules are kept in maps, where a later registration replaces an
 * earlier one of the same name, while routes form a list that keeps duplicates. Modules go through
 * one more step: `getWorkflow` compiles them on first use and from then on returns the stored
 * result.
 */
import type { CallParams } from '../contracts/baseVm';
import { compileModule } from './compileModule';
import { Container, Inject, Service } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';
import type { ClassTable } from './objectFactory';
import type { MappingTable } from './objectMapper';
import type { SerializerTable } from './objectSerializer';
import type { ModuleParams } from './route';
import type { TemplateFactory } from './templateEngine/templateEngine';
import type { ModuleDefinition, WorkflowDefinition } from './workflowDefinition';

/**
 * Values are read by position, so a new one can only be added at the end, and as an optional one.
 */
export type RouteTuple = [
  route: string,
  description: string,
  workflow: string,
  settings: string,
  callParams?: CallParams,
  moduleParams?: ModuleParams,
];

/** A template written as code. */
export interface TemplateModule {
  /**
   * The template engine treats a module without this function like a template that does not exist.
   */
  default?: TemplateFactory;
}

export interface PackageInfo {
  infos: { packageName: string };
  /** Entries that the package adds to the app's tables of records and mappings. */
  model?: {
    data?: ClassTable;
    mapping?: { repository?: MappingTable; webservice?: MappingTable };
    serializer?: SerializerTable;
  };
}

/** The workflows, templates and routes in the package of an edition. */
@Service()
export class UserPackage {
  @Inject(() => ErrorHandler) private readonly errorHandler!: ErrorHandler;

  /** Information about the package. The package replaces this default when it is loaded. */
  userPackage: PackageInfo = { infos: { packageName: 'default' } };
  private readonly templates = new Map<string, string>();
  private readonly templateModules = new Map<string, TemplateModule>();
  private readonly routes: RouteTuple[] = [];
  private readonly workflows = new Map<string, WorkflowDefinition>();
  private readonly modules = new Map<string, ModuleDefinition>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  registerTemplate(path: string, markup: string): void {
    this.templates.set(path, markup);
  }

  getTemplate(path: string): string | undefined {
    return this.templates.get(path);
  }

  registerTsxTemplate(name: string, template: TemplateModule): void {
    this.templateModules.set(name, template);
  }

  /**
   * The name must be the one used at registration. The template engine asks for "templates/"
   * followed by the template's name.
   */
  getTsxTemplate(name: string): TemplateModule | undefined {
    return this.templateModules.get(name);
  }

  registerRoutes(...routes: RouteTuple[]): void {
    this.routes.push(...routes);
  }

  getRegisteredRoutes(): readonly RouteTuple[] {
    // This is the internal list, not a copy, so routes that are registered later appear in it,
    // too.
    return this.routes;
  }

  registerWorkflow(name: string, definition: WorkflowDefinition): void {
    this.workflows.set(name, definition);
  }

  registerModule(name: string, factory: () => ModuleDefinition): void {
    // The factory runs at once, but its definition is not compiled yet. Once `getWorkflow` has
    // compiled a module, registering another one under the same name no longer changes the
    // workflow.
    this.modules.set(name, factory());
  }

  /** Returns a workflow. A module definition is compiled when its workflow is first needed. */
  getWorkflow(name: string): WorkflowDefinition | undefined {
    const module = this.modules.get(name);
    // A workflow registered under the same name takes precedence, whichever came first, and the
    // module then stays uncompiled.
    if (module && !this.workflows.has(name)) {
      this.workflows.set(
        name,
        compileModule(name, module, (error) => this.errorHandler.notifyError(error)),
      );
      // The definition is no longer needed once its workflow is stored. If compiling throws, this
      // line is not reached, and the next call tries again.
      this.modules.delete(name);
    }
    return this.workflows.get(name);
  }
}

/**
 * The registry is looked up at each call, so importing these functions does not create it yet.
 */
const registry = () => Container.get(UserPackage);

export const registerTemplate: UserPackage['registerTemplate'] = (...values) =>
  registry().registerTemplate(...values);
export const registerTsxTemplate: UserPackage['registerTsxTemplate'] = (...values) =>
  registry().registerTsxTemplate(...values);
export const registerRoutes: UserPackage['registerRoutes'] = (...routes) =>
  registry().registerRoutes(...routes);
export const registerWorkflow: UserPackage['registerWorkflow'] = (...values) =>
  registry().registerWorkflow(...values);
export const registerModule: UserPackage['registerModule'] = (...values) =>
  registry().registerModule(...values);
