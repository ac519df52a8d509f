/*
 * Collects what can be dragged into the preview and sorts it into two tabs. The first has the
 * component kinds of the engine, the second has the view parts of the shown page, followed by the
 * footer entries of the base settings. Each source gives lists of the same form, and each element
 * carries a complete template as its drag data. A source that is absent adds no list.
 */
import type { TemplateEngine } from '../../core/templateEngine/templateEngine';
import { captionOfKind } from './componentTree';
import { unpackExpression } from './paths';
import type { BaseSettings, Caption, DraggedTemplate, ShownViewmodel } from './records';

interface DrawerElement {
  id: string;
  caption: unknown;
  icon?: string;
  data: DraggedTemplate;
}

interface DrawerList {
  id: string;
  caption: Caption;
  elements: DrawerElement[];
}

/** The content of the host page's drawer: the new components that the user can drag from there into the preview. */
export interface Drawer {
  tabs: { id: string; caption: Caption; lists: DrawerList[] }[];
}

const ICONS = 'mox_';
const FOOTER_ENTRIES = 'footerEntries';
const FOOTER_ATTRIBUTES = ['visible', 'enable', 'click', 'icon', 'attr'];

const createList = (id: string): DrawerList => ({
  id,
  caption: [`templateEditor.lists.${id}`, id],
  elements: [],
});

function listKinds(engine: TemplateEngine): DrawerList[] {
  const lists: DrawerList[] = [];
  for (const { type, icon, list: id = 'generic' } of engine.getComponents()) {
    if (id === 'hidden') continue;
    // A list is created when its first component appears, so the lists keep the order in which the
    // engine names them.
    let list = lists.find((known) => known.id === id);
    if (!list) {
      list = createList(id);
      lists.push(list);
    }
    const template = { type, attributes: {}, slots: {} };
    list.elements.push({
      id: type,
      caption: captionOfKind(type),
      icon,
      data: { type: 'template', template },
    });
  }
  return lists;
}

function listViewParts(engine: TemplateEngine, viewmodel?: ShownViewmodel): DrawerList[] {
  const { viewParts, description = '' } = viewmodel?.module ?? {};
  if (!viewParts) return [];
  const elements = Object.entries(viewParts).map(([id, { caption, icon, template }]): DrawerElement => {
    return { id, caption, icon, data: { type: 'template', template: engine.materialize(template) } };
  });
  // The elements come last, because they replace the empty array from `createList`.
  return [{ ...createList(description), elements }];
}

/** Lists the buttons for navigation bars that the base settings describe. */
function listFooterEntries(baseSettings?: BaseSettings): DrawerList[] {
  const sets = baseSettings?.['.paramSets']?.[FOOTER_ENTRIES];
  if (!sets) return [];
  const elements = Object.entries(sets).map(([name, entries]): DrawerElement => {
    const attributes: Record<string, unknown> = {};
    // Each button gets all five attributes. One that the settings leave out, or that has no
    // default, becomes an empty text.
    for (const attribute of FOOTER_ATTRIBUTES) attributes[attribute] = entries[attribute]?.['.default'] ?? '';
    const icon = unpackExpression(String(attributes.icon));
    return {
      id: name,
      caption: [`paramSets.${FOOTER_ENTRIES}.${name}`, `paramSets.*.${name}`, name],
      ...(icon.startsWith(ICONS) && { icon: `@mox_icons/${icon.slice(ICONS.length)}` }),
      data: { type: 'template', template: { type: 'mox-footer-button', attributes, slots: {} } },
    };
  });
  const caption = [`paramSets.${FOOTER_ENTRIES}.title`, 'paramSets.*.title', FOOTER_ENTRIES];
  return [{ id: FOOTER_ENTRIES, caption, elements }];
}

export function createDrawer(
  engine: TemplateEngine,
  viewmodel?: ShownViewmodel,
  baseSettings?: BaseSettings,
): Drawer {
  // The order of the keys is the order of the tabs, and each key is also the tab's id and part of
  // its caption.
  const lists: Record<string, DrawerList[]> = {
    components: listKinds(engine),
    templates: [...listViewParts(engine, viewmodel), ...listFooterEntries(baseSettings)],
  };
  const tabs = Object.keys(lists).map((id) => ({
    id,
    caption: [`templateEditor.tabs.${id}`, id],
    lists: lists[id],
  }));
  return { tabs };
}
