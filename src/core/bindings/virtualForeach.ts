import {
  type BindingHandler,
  bindingHandlers,
  cleanNode,
  computed,
  isObservable,
  tasks,
  unwrap,
  utils,
} from 'knockout';
import { onPageEvent, onRemoval } from './lifetime';
import { VirtualList } from './virtualList';

interface Options {
  data?: unknown;
  /** The entry to scroll to, or a function that returns it from the list. */
  focus?: unknown;
  /** Whether only entries near the visible ones are rendered. True if missing. */
  enabled?: unknown;
}

const foreach = (): BindingHandler => bindingHandlers.foreach;

const DISABLED = 'virtual-foreach-disabled';

function getOptions(valueAccessor: () => unknown): Options {
  const value = valueAccessor();
  const list = unwrap(value);
  return Array.isArray(list) ? { data: value } : (list ?? {});
}

const getList = (valueAccessor: () => unknown): unknown[] => [
  ...((unwrap(getOptions(valueAccessor).data) as unknown[] | undefined) ?? []),
];

function getFocus(valueAccessor: () => unknown): unknown {
  const { focus } = getOptions(valueAccessor);
  return typeof focus === 'function' && !isObservable(focus) ? focus(getList(valueAccessor)) : unwrap(focus);
}

/** Repeats its content for each entry of a list like `foreach`, but only renders entries near the visible ones. */
export const virtualForeach: BindingHandler = {
  init(element: Element, valueAccessor, allBindings, viewModel, context) {
    const { enabled = true } = getOptions(valueAccessor);
    if (!unwrap(enabled)) {
      utils.domData.set(element, DISABLED, true);
      return foreach().init?.(element, valueAccessor, allBindings, viewModel, context);
    }
    tasks.runEarly();
    const template = document.createDocumentFragment();
    for (const node of Array.from(element.childNodes)) template.append(cleanNode(node));

    const virtualList = new VirtualList(element, context, template);
    const list = computed({ read: () => getList(valueAccessor), disposeWhenNodeIsRemoved: element });
    const focus = computed({ read: () => getFocus(valueAccessor), disposeWhenNodeIsRemoved: element });
    // The function `focus` runs for every new list, and usually returns the same entry. Because of this comparison, the
    // list does not scroll to that entry again.
    focus.equalityComparer = (one, other) => one === other;
    virtualList.init(list(), focus());
    list.subscribe((entries) => virtualList.setData(entries));
    focus.subscribe((entry) => virtualList.setFocus(entry));
    onPageEvent(element, 'pageshow', () => virtualList.update());
    onRemoval(element, () => virtualList.destroy());
    return { controlsDescendantBindings: true };
  },

  update(element, ...others) {
    if (utils.domData.get(element, DISABLED)) foreach().update?.(element, ...others);
  },
};
