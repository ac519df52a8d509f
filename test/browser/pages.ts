/** Runs in the page: shows templates as the app does, and returns the positions of their parts. */
import { type Observable, observable } from 'knockout';
import '../../src/core/bindings/testing/testPage';
import { Container } from '../../src/core/dependencyInjection';
import type { Point, TemplateNode } from '../../src/core/templateEngine/template';
import { TemplateEngine } from '../../src/core/templateEngine/templateEngine';
import { drawGrid, makeContainer, makeGrid } from '../../src/core/templateEngine/testing/layout';
import { templates } from '../../src/core/testing/testTemplates';
import { View } from '../../src/core/view';
import { ViewStepData } from '../../src/core/viewStepData';
import { registerSharedTemplates } from '../../src/packages/shared/templates';
import { registerTemplates } from '../../src/packages/vehicleCheck/templates';

export { makeGrid };

const container = document.createElement('div');
container.id = 'zel3pagecontainer';
container.className = 'mox-pagecontainer';
document.body.append(container);

registerSharedTemplates();
registerTemplates();

const stepData = new ViewStepData();
const observables: Record<string, Observable> = {};

/** The members that components need from the view model of their page. */
const viewmodel = {
  settings: observable({}),
  getViewStepData: () => stepData,
  getKeyValuePairObservable: (_target: string, key: string) => (observables[key] ??= observable('')),
};

/** Shows a page that is made of components. */
export function showPage(components: TemplateNode[], buttons: TemplateNode[] = []): void {
  changePage(components, buttons);
  const view = new View('masterData/templates/page', viewmodel as unknown as View['viewmodel']);
  view.load();
  view.show();
}

/** Changes the template of the page. */
export function changePage(components: TemplateNode[], buttons: TemplateNode[] = []): void {
  const page: TemplateNode = { type: 'mox-page', slots: { default: components, 'footer-navbar': buttons } };
  templates.set('page', JSON.stringify(page));
}

/** Returns all kinds of components that an editor can add to a page. */
export const getKinds = (): string[] =>
  Container.get(TemplateEngine)
    .getComponents()
    .filter(({ acceptsParent }) => !acceptsParent)
    .map(({ type }) => type);

function renderGrid(grid: TemplateNode): HTMLElement {
  const element = Container.get(TemplateEngine).render(grid, 'grid');
  container.replaceChildren(element);
  return element.querySelector('[data-mox-template-slot]') as HTMLElement;
}

/** Draws a grid as the browser lays it out: rows from top to bottom, one letter for each column. */
export function drawLayout(grid: TemplateNode): string[] {
  const slot = renderGrid(grid);
  const { left, width } = slot.getBoundingClientRect();
  const toColumn = (x: number) => Math.round(((x - left) / width) * 12);
  const rows = new Map<number, string[]>();
  [...slot.children].forEach((cell, index) => {
    const box = cell.getBoundingClientRect();
    const row = rows.get(box.top) ?? Array<string>(12).fill('.');
    const name = grid.slots?.default[index].attributes?.name;
    rows.set(box.top, row.fill(name, toColumn(box.left), toColumn(box.right)));
  });
  return [...rows.values()].map((row) => row.join(''));
}

interface Dragged {
  /** The name of the moved component. If it is missing, a new component "n" is dropped. */
  name?: string;
  size?: number;
  grabOffset?: Point;
}

/** Drops a component into a grid; columns and rows count from the top left corner of the grid. */
export function drop(rows: string[], at: Point, { name, size, grabOffset }: Dragged): string[] {
  const grid = makeGrid(...rows);
  const slot = renderGrid(grid);
  const { left, top, width, height } = slot.getBoundingClientRect();
  const point = {
    x: left + window.pageXOffset + (at.x / 12) * width,
    y: top + window.pageYOffset + (at.y / (rows.length || 1)) * height,
  };
  const component = makeContainer(grid);
  if (name) {
    const index = component.getSlots().default.findIndex(({ attributes }) => attributes.name === name);
    component.moveChild('default', index, slot, point, grabOffset);
  } else {
    const node = { type: 'mox-spacer', attributes: { name: 'n', size } };
    component.addChildAtPoint('default', node, slot, point, grabOffset);
  }
  return drawGrid(grid);
}
