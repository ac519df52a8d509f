/*
 * Turns task priorities and colour settings into CSS class names and colour values for lists. The
 * highest priority among the chosen tasks becomes the category, and a category above 0 becomes a
 * class name. List colours take another path: a key is put together from the task's level and
 * active state, and the text found under it is evaluated as an expression.
 */
import { unwrap } from 'knockout';
import type { GroupageModule } from './groupageEx';
import { evaluate, type Item, type Items, tasksOf, toItems } from './items';

type Colours = Partial<Record<string, string>>;

const getPriority = (item: Item): number => (item.target as { priority?: number | null }).priority ?? 0;

/** Categories and colours of tasks in lists. */
export const appearance = {
  /** Returns the highest priority among the tasks of the level. */
  getCumulativeCategory(items: Items, level: string): number {
    // Starting at 0 means that an empty list, or tasks without a priority, give category 0 and so
    // no CSS class.
    let highest = 0;
    const count = (item: Item) => {
      highest = Math.max(highest, getPriority(item));
    };
    for (const item of toItems(items)) {
      // For stops, both the stop's own priority and those of its consignments count: a stop with 1
      // and consignments with 0 and 3 gives 3.
      if (level === 'tra') {
        if ((item.getLevel() as string) === 'tra') count(item);
        tasksOf(item, 'job').forEach(count);
        continue;
      }
      // A task with a method named like the level is replaced by its tasks of that level; any
      // other task counts itself.
      const isOwner = typeof (item as unknown as Record<string, unknown>)[level] === 'function';
      (isOwner ? tasksOf(item, level) : [item]).forEach(count);
    }
    return highest;
  },

  getCategoryCss(items: Items, level: string, expression?: string): string {
    const category = expression
      ? evaluate(expression, { self: this, items, level }, 'getCategoryCss', 'Syntax: ', 0)
      : this.getCumulativeCategory(items, level);
    return category > 0 ? `mox-category-${category}-bc mox-category-border` : '';
  },

  // A number is taken as the category itself, so 2 gives "mox-category-2", while 0 already ends at
  // the first check.
  getCategoryColor(items: Items | number, level: string): string {
    if (!items) return '';
    const category = typeof items === 'number' ? items : this.getCumulativeCategory(items, level);
    return category > 0 ? `mox-category-${category}` : '';
  },

  getListBkColor(item?: Item | null, list?: Colours): string | undefined {
    return this._getListColor('getListBkColor', 'BackgroundColor', item, list);
  },

  getListTextColor(item?: Item | null, list?: Colours): string | undefined {
    return this._getListColor('getListTextColor', 'FontColor', item, list);
  },

  _getListColor(functionName: string, kind: string, item?: Item | null, list?: Colours): string | undefined {
    if (!item) return undefined;
    // Some workflows store the settings of their checkpoint in this member.
    const { checkpointSettings } = this as unknown as {
      checkpointSettings?: { jobEditList?: Colours };
    };
    const colours = list ?? checkpointSettings?.jobEditList;
    // A list passed by the caller is read with "header" keys, even for a package. Without one, an
    // active package looks up "unitBackgroundColorActive", for example.
    const owner = !list && (item.getLevel() as string) === 'uni' ? 'unit' : 'header';
    const text = colours?.[`${owner}${kind}${unwrap(item.meta?.active) === true ? 'Active' : ''}`];
    return evaluate(text, { self: this, item }, functionName, 'color Syntax: ', '');
  },
} satisfies ThisType<GroupageModule>;
