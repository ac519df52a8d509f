import type { ContainerComponent } from '../components/component';
import { createElement } from '../jsx';
import { getNodes, getRenderedChildren, insertNodes, type SlotHandler } from '../slotHandler';
import { copyTemplate, type Point, type TemplateNode } from '../template';
import { attributesOf, gridCellHooks } from './cell';
import { addColumnPositions, COLUMNS, type GridCell, type GridRow, getRows } from './gridRows';

/** The vertical position of a point relative to a row. */
type Relation = 'before' | 'inside' | 'after';

function relate(row: GridRow, y: number): Relation | undefined {
  let relation: Relation | undefined;
  for (const { y1, y2 } of row) {
    if (y1 === undefined || y2 === undefined) continue;
    const toCell = y < y1 ? 'before' : y < y2 ? 'inside' : 'after';
    relation = relation === undefined || relation === toCell ? toCell : 'inside';
  }
  return relation;
}

/**
 * Returns the row at the vertical position `y` of the page. If there is none, returns the next row above it, or else
 * the first row.
 */
function findRow(rows: readonly GridRow[], y: number): { row?: GridRow; relation: Relation } {
  let row: GridRow | undefined;
  let relation: Relation = 'after';
  for (const candidate of rows) {
    const found = relate(candidate, y);
    if (found === 'inside' || (found === 'before' && !row) || (found === 'after' && relation === 'after')) {
      row = candidate;
      relation = found;
    }
  }
  return { row, relation };
}

function isInLowerHalf(row: GridRow, y: number): boolean {
  const top = Math.min(...row.map(({ y1 = Number.POSITIVE_INFINITY }) => y1));
  const bottom = Math.max(...row.map(({ y2 = Number.NEGATIVE_INFINITY }) => y2));
  return y > (top + bottom) / 2;
}

function findColumn(slotElement: HTMLElement, x: number): number {
  const { offsetWidth, clientWidth } = slotElement;
  const start =
    slotElement.getBoundingClientRect().left + window.pageXOffset + (offsetWidth - clientWidth) / 2;
  const column = Math.floor(((x - start) / clientWidth) * COLUMNS);
  return Math.min(Math.max(column, 0), COLUMNS - 1);
}

/**
 * Fits a node into the free columns between two cells, or into a new row if there are no cells. If there is room, the
 * node stays under the pointer where the user has grabbed it.
 */
function fitIn(
  node: TemplateNode,
  column: number,
  grabOffset: Point | undefined,
  previous?: GridCell,
  next?: GridCell,
): void {
  const start = previous?.right ?? 0;
  const end = next?.left ?? COLUMNS;
  const size = Math.min(node.attributes?.size ?? COLUMNS, end - start);
  const grabbed = Math.floor((grabOffset?.x ?? 0) * size);
  const left = Math.max(start, Math.min(end - size, column - grabbed));
  const rest = end - left - size;

  node.attributes = { ...node.attributes, size, offset: left - start, offsetRight: rest };
  if (previous) delete attributesOf(previous.component).offsetRight;
  if (next) {
    delete node.attributes.offsetRight;
    attributesOf(next.component).offset = rest;
  }
}

const lastOf = (row: GridRow): GridCell => row[row.length - 1];

/**
 * Returns the handler of a grid with twelve columns. The other cells keep their places when one is added or removed.
 */
export function createGridSlotHandler(): SlotHandler {
  return {
    childHooks: gridCellHooks,

    addChildAtPoint(slotName, node, slotElement, point, grabOffset) {
      const rows = getRows(this.getSlots()[slotName], node);
      addColumnPositions(rows, getRenderedChildren(slotElement));
      const column = findColumn(slotElement, point.x);
      const { row = rows[rows.length - 1], relation } = findRow(rows, point.y);
      const nodes = getNodes(this, slotName);

      const isTaken = row?.some(({ left, right }) => left <= column && column < right);
      if (relation === 'inside' && !isTaken) {
        const next = row.find(({ left }) => left > column);
        const previous = next ? row[row.indexOf(next) - 1] : lastOf(row);
        fitIn(node, column, grabOffset, previous, next);
        return insertNodes(nodes, [node], next ? next.index : previous.index + 1)[0];
      }
      fitIn(node, column, grabOffset);
      if (!row) return insertNodes(nodes, [node], 0)[0];
      const isBelow = relation === 'inside' ? isInLowerHalf(row, point.y) : relation === 'after';
      return insertNodes(nodes, [node], isBelow ? lastOf(row).index + 1 : row[0].index)[0];
    },

    /** The nodes begin a new row. */
    addChildrenAfterIndex(slotName, nodes, index) {
      const rows = getRows(this.getSlots()[slotName]);
      const row = rows.find((cells) => cells.some((cell) => cell.index === index)) ?? rows[rows.length - 1];
      if (nodes.length === 0 || !row) return insertNodes(getNodes(this, slotName), nodes, 0);
      // Fills the row, so that the new nodes begin another one.
      const last = lastOf(row);
      attributesOf(last.component).offsetRight = COLUMNS - last.right;
      return insertNodes(getNodes(this, slotName), nodes, last.index + 1);
    },

    removeChild(slotName, index) {
      for (const row of getRows(this.getSlots()[slotName])) {
        const position = row.findIndex((cell) => cell.index === index);
        if (position < 0) continue;
        const { spaceLeft, size, spaceRight } = row[position];
        const [previous, next] = [row[position - 1], row[position + 1]];
        const room = spaceLeft + size + spaceRight;
        if (next) attributesOf(next.component).offset = room;
        if (previous && next) delete attributesOf(previous.component).offsetRight;
        else if (previous) attributesOf(previous.component).offsetRight = room;
      }
      return getNodes(this, slotName).splice(index, 1)[0];
    },

    /** Each row keeps its layout. */
    copyChildren(slotName, indexes) {
      const copies: TemplateNode[] = [];
      for (const row of getRows(this.getSlots()[slotName])) {
        const chosen = row.filter(({ index }) => indexes.includes(index));
        chosen.forEach(({ component, left, right }, position) => {
          const copy = copyTemplate(component.template);
          const offset = left - (chosen[position - 1]?.right ?? 0);
          copy.attributes = { ...copy.attributes, offset, offsetRight: COLUMNS - right };
          if (chosen[position + 1]) delete copy.attributes.offsetRight;
          copies.push(copy);
        });
      }
      return copies;
    },
  };
}

/** Returns the element with the components of a slot. */
export function renderGridSlot(
  container: ContainerComponent,
  slotName = 'default',
  hasFullHeight = false,
): HTMLElement {
  return createElement(
    'div',
    {
      class: 'mox-columns',
      style: { alignContent: 'start', ...(hasFullHeight && { height: '100%' }) },
      'data-mox-template-slot': container.getSlotPath(slotName).join('/'),
    },
    container.getSlots()[slotName].map((component) => component.render()),
  );
}
