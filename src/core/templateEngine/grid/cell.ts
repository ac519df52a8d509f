/*
 * Lets components act as cells of a grid row. The hooks run with the child component as `this`:
 * they add layout attributes to its description, adjust the template after an edit and wrap the
 * rendered element in a column. An edit can also change the node of a neighbour, since the gap
 * between two cells is stored as an offset.
 */
import { type AttributeDescriptions, attribute, forExperts, normalizeLength, select } from '../attributes';
import type { Component } from '../components/component';
import { createElement } from '../jsx';
import type { ChildHooks } from '../slotHandler';
import type { Attributes } from '../template';
import { COLUMNS, type GridCell, getRows } from './gridRows';

const PADDINGS = ['paddingLeft', 'paddingTop', 'paddingRight', 'paddingBottom'];

const RANGES: [name: string, least: number, most: number][] = [
  ['size', 1, COLUMNS],
  ['offset', 0, COLUMNS - 1],
  ['offsetRight', 0, COLUMNS - 1],
];

/** Returns the attributes in the template, which the caller may change. */
export function attributesOf({ template }: Component): Attributes {
  template.attributes ??= {};
  return template.attributes;
}

/** Returns the cell of a component, with its neighbours in the row. */
function findInRow(component: Component): { cell: GridCell; previous?: GridCell; next?: GridCell } {
  const siblings = component.parent?.getSlots()[component.getParentSlotName()] ?? [];
  const row = getRows(siblings).find((cells) => cells.some((cell) => cell.component === component)) ?? [];
  const position = row.findIndex((cell) => cell.component === component);
  // An index outside the row gives undefined, so the first cell has no `previous` and the last has
  // no `next`.
  return { cell: row[position], previous: row[position - 1], next: row[position + 1] };
}

/** Adds columns, alignment and paddings to the components of a grid. */
export const gridCellHooks: ChildHooks = {
  getAttributeDescription() {
    const descriptions: AttributeDescriptions = {
      size: attribute('style', 'number', COLUMNS),
      offset: forExperts(attribute('advanced', 'number', 0)),
      offsetRight: forExperts(attribute('advanced', 'number', 0)),
      valign: select('style', ['top', 'middle', 'bottom']),
      halign: select('style', ['left', 'center', 'right']),
    };
    for (const name of PADDINGS) descriptions[name] = attribute('padding', 'string');
    return descriptions;
  },

  /** Corrects the template, so that the other cells of the row keep their places as long as there is room. */
  setAttributes(values) {
    const attributes = attributesOf(this);
    // The node already has the new values at this point, but the component still has those from
    // its creation, which allows the comparison.
    const before = this.getAttributes();
    for (const name of PADDINGS) {
      if (values[name] !== '' && values[name] !== before[name])
        attributes[name] = normalizeLength(values[name]);
    }

    // The negated test also catches missing values and NaN. A size of 0 is deleted, for example,
    // and then counts as `COLUMNS`.
    for (const [name, least, most] of RANGES) {
      if (!(values[name] >= least && values[name] <= most)) delete attributes[name];
    }
    let { size = COLUMNS, offset = 0 } = attributes;
    const { offsetRight = 0 } = attributes;
    // If the total is unchanged, the neighbours need no correction: offset 2 with size 4 may
    // become offset 1 with size 5.
    if (offset + size + offsetRight === before.offset + before.size + before.offsetRight) return;

    const { cell, previous, next } = findInRow(this);
    const room = cell.spaceLeft + cell.size + cell.spaceRight;
    delete attributes.offsetRight;
    // The size has priority over the offset. With room for 8 columns, offset 5 and size 4 become
    // offset 4 and size 4; size 10 becomes 8 with offset 0.
    if (offset + size >= room) {
      size = Math.min(size, room);
      offset = room - size;
      Object.assign(attributes, { size, offset });
      if (previous) delete attributesOf(previous.component).offsetRight;
    }
    const rest = room - offset - size;
    // The remaining columns become the offset of the next cell, which keeps its place. The last
    // cell stores them itself.
    if (next) attributesOf(next.component).offset = rest;
    else attributes.offsetRight = rest;
  },

  // The wrapper, not the inner element, then gets the component's path from `render`. Size 6 gives
  // `col-6` for `top` and `col-6-middle` for `middle`.
  renderElement(element) {
    const { size, valign, offset, offsetRight, halign, ...others } = this.getAttributes();
    const style: Attributes = { textAlign: halign };
    for (const name of PADDINGS) style[name] = others[name];
    return createElement(
      'div',
      {
        class: valign === 'top' ? `col-${size}` : `col-${size}-${valign}`,
        'data-push-left': `off-${offset}`,
        'data-push-right': `off-${offsetRight}`,
        style,
      },
      element,
    );
  },
};
