import type { BaseVm } from '../../contracts/baseVm';
import type { Module } from '../../core/module';
import type { Point, TemplateNode } from '../../core/templateEngine/template';
import type { ViewAction } from '../../core/workflowDefinition';
import type { HostAttribute, HostAttributeGroup } from './attributeList';
import type { TreeNode } from './componentTree';
import type { Drawer } from './drawer';

/**
 * Keys of texts, in the order in which the host page tries them. If none of them has a text, the last entry is shown.
 */
export type Caption = readonly string[];

/**
 * The place of a component in its template: "slots", slot name and index for each level. The path of the root is empty.
 */
export interface ComponentRef {
  path: string;
}

/**
 * A component of the page that is being dragged. `offset` is the point at which it is held, in fractions of its width
 * and height.
 */
export interface DraggedRef {
  type: 'ref';
  ref: ComponentRef;
  offset?: Point;
}

/** A new component that is dragged from the host page. */
export interface DraggedTemplate {
  type: 'template';
  template: TemplateNode;
}

export type Draggable = DraggedRef | DraggedTemplate;

/** A value of the settings, or an entry of a list there. "/" separates the levels. */
export interface SettingsElement {
  path: string;
  index?: number;
}

/** The settings that an element of the page shows. */
export interface PointData {
  element: Element;
  settings: SettingsElement[];
  /** The template around the element, if it is one of the settings. */
  template?: string;
}

export type LiveConfigEvent =
  | { type: 'routing'; moduleName: string; basePath: string; template?: string }
  | { type: 'language'; code: string }
  | { type: 'settings'; attribute: string; value: unknown }
  | { type: 'drawer'; drawer: Drawer }
  | { type: 'tree'; tree: { nodes: TreeNode[]; selectedNodes: string[] } }
  | { type: 'tree-selection'; selectedNodes: string[] }
  | { type: 'attributes'; groups: HostAttributeGroup[]; attributes: HostAttribute[] }
  | { type: 'undo-availability'; canUndo: boolean; canRedo: boolean }
  | { type: 'notification'; notification: { type: 'warn'; title: Caption; subTitle: Caption } };

/** The members of the page's view model that the editor reads. */
export interface ShownViewmodel extends BaseVm {
  readonly module: Module;
  readonly basicViewActions: Record<string, ViewAction>;
  readonly _keyValuePairs: { peek(): object };
  viewGetSettingsPath(element: Element): string;
}

/** The host page's description of the settings. Only the members that the editor reads. */
export interface BaseSettings {
  '.paramSets'?: {
    footerEntries?: Record<string, Record<string, { '.default'?: unknown } | undefined>>;
  };
  '.typeDefs'?: { cssIcon?: { '.values'?: readonly string[] } };
}
