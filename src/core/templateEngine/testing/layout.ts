import '../../testing/testTemplates';
import { Container } from '../../dependencyInjection';
import type { ContainerComponent } from '../components/component';
import { COLUMNS, getRows } from '../grid/gridRows';
import type { TemplateNode } from '../template';
import { TemplateEngine } from '../templateEngine';

/**
 * Draws the rows of a grid: "aaaaaa..bbbb" is a row with the component "a" in its first six columns and "b" in its
 * last four.
 */
export function drawGrid(grid: TemplateNode): string[] {
  const container = Container.get(TemplateEngine).createComponent(grid) as ContainerComponent;
  return getRows(container.getSlots().default).map((row) => {
    const columns = Array<string>(COLUMNS).fill('.');
    for (const { component, left, right } of row) columns.fill(component.attributes.name, left, right);
    return columns.join('');
  });
}

/** Returns the grid for a drawing such as "aaaaaa..bbbb". */
export function makeGrid(...rows: string[]): TemplateNode {
  const cells = rows.flatMap((row) =>
    [...row.matchAll(/(\.*)((\w)\3*)(\.*$)?/g)].map(([, before, { length: size }, name, after]) => ({
      type: 'mox-spacer',
      attributes: { name, size, offset: before.length, ...(after && { offsetRight: after.length }) },
    })),
  );
  return { type: 'mox-grid', slots: { default: cells } };
}

export const makeContainer = (grid: TemplateNode): ContainerComponent =>
  Container.get(TemplateEngine).createComponent(grid) as ContainerComponent;
