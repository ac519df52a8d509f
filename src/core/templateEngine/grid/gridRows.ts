import type { Component } from '../components/component';
import { getRenderedIndex } from '../slotHandler';
import type { TemplateNode } from '../template';

export const COLUMNS = 12;

/** A component in its row of a grid. Columns count from 0. */
export interface GridCell {
  /** Index among the nodes of the slot. If `getRows` has left out a node, that node is not counted. */
  index: number;
  /** Index among the components of the slot. */
  domIndex: number;
  component: Component;
  size: number;
  offsetLeft: number;
  offsetRight: number;
  left: number;
  right: number;
  /** Free columns up to the neighbour or to the end of the row. */
  spaceLeft: number;
  spaceRight: number;
  /** Top and bottom on the page. */
  y1?: number;
  y2?: number;
}

export type GridRow = GridCell[];

/**
 * Returns the rows in which the page shows the components of a grid. Free columns between two cells belong to the
 * second one, as its left offset. Only the last cell of a row can have free columns on its right.
 *
 * @param leftOut a node that is being moved or was just removed
 */
export function getRows(components: readonly Component[], leftOut?: TemplateNode): GridRow[] {
  const rows: GridRow[] = [];
  let index = 0;
  components.forEach((component, domIndex) => {
    if (component.template === leftOut) return;
    // If the node was just removed, the template may contain new attributes for its neighbours. Their components still
    // have the old ones.
    const isNeighbour =
      leftOut && [domIndex - 1, domIndex + 1].some((other) => components[other]?.template === leftOut);
    const { size, offset, offsetRight } = {
      ...component.getAttributes(),
      ...(isNeighbour && component.template.attributes),
    } as Record<string, number>;

    let previous = rows[rows.length - 1]?.slice(-1)[0] as GridCell | undefined;
    const start = previous ? previous.right + previous.offsetRight : 0;
    if (!previous || start + offset + size + offsetRight > COLUMNS) {
      rows.push([]);
      previous = undefined;
    }
    const left = (previous ? start : 0) + offset;
    const right = left + size;
    const spaceLeft = (previous?.offsetRight ?? 0) + offset;
    if (previous) previous.spaceRight = spaceLeft;
    rows[rows.length - 1].push({
      index: index++,
      domIndex,
      component,
      size,
      offsetLeft: offset,
      offsetRight,
      left,
      right,
      spaceLeft,
      spaceRight: COLUMNS - right,
    });
  });
  return rows;
}

/** Sets the vertical positions of the cells on the page. */
export function addColumnPositions(rows: readonly GridRow[], elements: readonly HTMLElement[]): void {
  for (const element of elements) {
    const domIndex = getRenderedIndex(element);
    const { top, height } = element.getBoundingClientRect();
    for (const row of rows) {
      const cell = row.find((candidate) => candidate.domIndex === domIndex);
      if (!cell) continue;
      cell.y1 = top + window.pageYOffset;
      cell.y2 = cell.y1 + height;
    }
  }
}
