import { contextFor } from 'knockout';
import { joinPath } from './paths';
import type { PointData, SettingsElement, ShownViewmodel } from './records';
import { getElementTree, TEMPLATE_NAME } from './templateElements';

/** Attribute with a settings path that replaces the path of the elements around it. */
const ROOT = 'data-settings-root';
/**
 * Attribute with a settings path that continues the path of the elements around it. Several paths are separated by
 * commas.
 */
const BELOW = 'data-settings';
/** Attribute with the index of an entry, in the list that the elements around it show. */
const INDEX = 'data-settings-index';

const HIGHLIGHT = 'mox-liveconfig-highlight';
const MARKED = 'mox-liveconfig-marked';

const toPath = (text: string): string => text.trim().replace(/\./g, '/');

const getBasePath = (element: Element): string | undefined => {
  const viewmodel: ShownViewmodel | undefined = contextFor(element)?.$root;
  return viewmodel && toPath(viewmodel.viewGetSettingsPath(element));
};

/**
 * Returns the settings paths that an element shows.
 *
 * @param path the path of the elements around it
 */
function readPaths(element: Element, path: string): string[] | undefined {
  const root = element.getAttribute(ROOT);
  if (root !== null) return [toPath(root)];
  return element
    .getAttribute(BELOW)
    ?.split(',')
    .map((below) => joinPath(path, toPath(below)));
}

/** Returns the page that the user sees, or undefined if it has no view model. */
function getActivePage(): { page: Element; basePath: string } | undefined {
  const pages = document.querySelectorAll('.mox-active-page');
  const basePath = pages.length === 1 ? getBasePath(pages[0]) : undefined;
  return basePath === undefined ? undefined : { page: pages[0], basePath };
}

/** Returns the elements that show one of the paths, the outer ones first. */
function findLists(page: Element, basePath: string, paths: readonly string[]) {
  const found: { element: Element; path: string }[] = [];
  const queue = [{ element: page, path: basePath }];
  for (const { element, path } of queue) {
    if (paths.includes(path)) {
      found.push({ element, path });
      continue;
    }
    for (const child of element.children) {
      const [below = path, ...others] = readPaths(child, path) ?? [];
      if (others.length === 0 && !child.hasAttribute(INDEX)) queue.push({ element: child, path: below });
    }
  }
  return found;
}

function moveClass(className: string, element?: Element): void {
  for (const other of document.querySelectorAll(`.${className}`)) other.classList.remove(className);
  element?.classList.add(className);
}

/** Finds out which settings the page shows where. Points are in window coordinates. */
export const settingsElements = {
  getDataByElement(element: Element): PointData | undefined {
    let path = getBasePath(element);
    if (path === undefined) return undefined;
    let template: { element: Element; name?: string } | undefined;
    let shown: Element | undefined;
    for (const part of getElementTree(element).reverse()) {
      const name = part.getAttribute(TEMPLATE_NAME);
      if (name !== null)
        template = { element: part, name: name.startsWith('masterData/templates/') ? name : undefined };
      const paths = readPaths(part, path);
      if (paths) {
        shown = part;
        if (paths.length > 1)
          return { element: part, settings: paths.map((one) => ({ path: one })), template: template?.name };
        [path] = paths;
      } else if (part.hasAttribute(INDEX)) {
        const index = Number.parseInt(part.getAttribute(INDEX)!, 10);
        return { element: part, settings: [{ path, index }], template: template?.name };
      }
    }
    if (shown && path) return { element: shown, settings: [{ path }], template: template?.name };
    return template?.name ? { element: template.element, settings: [], template: template.name } : undefined;
  },

  getDataFromPoint(x: number, y: number): PointData | undefined {
    const element = document.elementFromPoint(x, y);
    return element ? this.getDataByElement(element) : undefined;
  },

  /**
   * Returns the index that an entry would get if it was dropped at this point. The entries of the element are ordered
   * row by row.
   */
  getIndexFromPoint(parent: Element, x: number, y: number): number {
    const entries = [...parent.children].filter((child) => child.hasAttribute(INDEX));
    const indexOf = (entry: Element) => Number.parseInt(entry.getAttribute(INDEX)!, 10);
    let isRowPassed = false;
    for (const entry of entries) {
      const { top, bottom, right } = entry.getBoundingClientRect();
      // Hidden entries have no height.
      if (top === bottom) continue;
      const isInRow = top <= y && y < bottom;
      if (isInRow ? x < right : isRowPassed || y < top) return indexOf(entry);
      isRowPassed = isInRow;
    }
    return entries.length ? indexOf(entries[entries.length - 1]) + 1 : 0;
  },

  /** Returns the new place of an entry that is moved among its siblings. */
  moveElementToPoint({ element, settings }: PointData, x: number, y: number): SettingsElement | undefined {
    const own = Number.parseInt(element.getAttribute(INDEX) ?? '', 10);
    if (Number.isNaN(own) || !element.parentElement) return undefined;
    const index = this.getIndexFromPoint(element.parentElement, x, y);
    return { path: settings[0].path, index: index > own ? index - 1 : index };
  },

  /** Returns the place of a new entry in the nearest of the lists. */
  dropElementAtPoint(paths: readonly string[], x: number, y: number): SettingsElement | undefined {
    const active = getActivePage();
    let nearest: SettingsElement | undefined;
    let shortest = Number.POSITIVE_INFINITY;
    for (const { element, path } of active ? findLists(active.page, active.basePath, paths) : []) {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      const distance = Math.hypot((left + right) / 2 - x, (top + bottom) / 2 - y);
      if (distance >= shortest) continue;
      shortest = distance;
      nearest = { path, index: this.getIndexFromPoint(element, x, y) };
    }
    return nearest;
  },

  getElementFromPath({ path, index }: SettingsElement): PointData[] {
    const elements = getActivePage()?.page.querySelectorAll(`[${ROOT}], [${BELOW}], [${INDEX}]`) ?? [];
    const found: PointData[] = [];
    for (const element of elements) {
      const data = this.getDataByElement(element);
      // Skips the elements inside an entry, because their data belong to the entry.
      if (data?.element !== element) continue;
      const [first] = data.settings;
      if (first?.path === path && first.index === index) found.push(data);
    }
    return found;
  },

  clickElement(settingsElement: SettingsElement): void {
    const element = this.getElementFromPath(settingsElement)[0]?.element;
    const link = element?.matches('a') ? element : element?.querySelector('a');
    (link as HTMLElement | null | undefined)?.click();
  },

  highlightElement(x: number, y: number): void {
    moveClass(HIGHLIGHT, this.getDataFromPoint(x, y)?.element);
  },

  removeHighlighting(): void {
    moveClass(HIGHLIGHT);
  },

  markElement(element: Element): void {
    moveClass(MARKED, element);
  },

  unmarkElements(): void {
    moveClass(MARKED);
  },
};
