// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import type { TemplateNode } from '../../core/templateEngine/template';
import { templates } from '../../core/testing/testTemplates';
import { getObjectValue, getPathAfterRemoval, unpackExpression, withObjectValue } from './paths';
import type { LiveConfigEvent, ShownViewmodel } from './records';
import { type EditorHost, TemplateEditor } from './templateEditor';
import { findSlots } from './templateElements';

const text = (name: string): TemplateNode => ({ type: 'mox-text', attributes: { text: name } });
const html = (...children: TemplateNode[]): TemplateNode => ({
  type: 'mox-html',
  slots: { default: children },
});
/**
 * Each index goes one level deeper through the default slots: `at(2, 0)` is
 * `slots/default/2/slots/default/0`, the text "c" in the tree that each test starts with.
 */
const at = (...indexes: number[]) => ({ path: indexes.map((index) => `slots/default/${index}`).join('/') });

let events: LiveConfigEvent[];
let editor: TemplateEditor;
const host: EditorHost = {
  baseSettings: { '.typeDefs': { cssIcon: { '.values': ["'mox_icons_back'"] } } },
  // The editor hands over JSON text under `masterData/templates/edited`. Without the prefix, this
  // is the name under which `open` stored the template, so `saved` and a new editor read the
  // result of the last edit.
  setSettingsValue: (path, value) => templates.set(path.replace('masterData/templates/', ''), String(value)),
  emitEvent: (event) => events.push(event),
};

/**
 * Replaces the editor, so a test can start again with another tree. The undo stack and the
 * selection are then new as well.
 */
function open(content: TemplateNode): void {
  templates.set('edited', JSON.stringify(content));
  editor = new TemplateEditor(host, 'edited');
}

/** Returns the texts of a tree: `a(bc)` is "a", followed by a container with "b" and "c". */
const draw = ({ attributes, slots }: TemplateNode): string =>
  slots ? `(${Object.values(slots).flat().map(draw).join('')})` : attributes?.text;
/**
 * Reads the stored text rather than the content in the editor, so an edit that never reaches the
 * host fails here.
 */
const saved = (): string => draw(JSON.parse(templates.getTemplate('edited')!));
/**
 * Empties the list while reading it, so each call returns just the events since the previous call.
 */
const types = (): string[] => events.splice(0).map(({ type }) => type);

beforeEach(() => {
  events = [];
  open(html(text('a'), text('b'), html(text('c'), text('d'))));
});

test('exactly the named components are removed, even if some are inside others', () => {
  // All paths refer to the tree before the edit. "a" is named twice and "c" lies inside a
  // container that goes too, yet "b" survives, and a single undo brings everything back.
  editor.remove([at(0), at(2), at(2, 0), at(0)]);
  expect(saved()).toBe('(b)');
  editor.undo();
  expect(saved()).toBe('(ab(cd))');
  // Removing "c" or "a" moves the components behind them, so the path of "d" would miss if it were
  // applied unchanged. The emptied container stays, drawn as `()`.
  editor.remove([at(2, 0), at(0), at(2, 1)]);
  expect(saved()).toBe('(b())');
});

// An index drops by one only if an earlier neighbour in the same slot was removed. Indexes count
// as numbers: 10 comes after 2 and becomes 9, though as text it would sort before it. A path
// inside the removed component has no successor.
test.each([
  ['slots/default/2/slots/default/0', 'slots/default/1', 'slots/default/1/slots/default/0'],
  ['slots/default/10', 'slots/default/2', 'slots/default/9'],
  ['slots/default/1', 'slots/default/2', 'slots/default/1'],
  ['slots/footer/1', 'slots/default/0', 'slots/footer/1'],
  ['slots/default/1/slots/default', 'slots/default/1', undefined],
])('%s is found again after %s was removed', (path, removed, result) => {
  expect(getPathAfterRemoval(path, removed)).toBe(result);
});

test('each edit can be undone and redone until another one follows', () => {
  expect([editor.canUndo(), editor.canUndo(true)]).toEqual([false, false]);
  editor.duplicate([at(1)], true);
  expect([saved(), editor.selectedComponents]).toEqual(['(abb(cd))', [at(2)]]);
  // The first edit leaves index 0 of the undo stack, so undo becomes available, and this is
  // reported before the tree. The next edit starts at the last entry with index 1, where nothing
  // about availability changes.
  expect(types()).toEqual(['undo-availability', 'tree', 'attributes']);
  editor.remove([at(0)]);
  expect(types()).toEqual(['tree', 'attributes']);
  editor.undo();
  editor.undo();
  // Two edits were made, so the index is already 0 and this third call returns without an effect.
  editor.undo();
  expect([saved(), editor.canUndo(), editor.canUndo(true)]).toEqual(['(ab(cd))', false, true]);
  editor.undo(true);
  expect(saved()).toBe('(abb(cd))');
  types();
  // The redo left the index at 1 of three entries. This edit cuts off the third entry and puts its
  // own there, so nothing is left to redo, and availability is reported again.
  editor.remove([at(0)]);
  expect([saved(), editor.canUndo(true)]).toEqual(['(bb(cd))', false]);
  expect(types()).toContain('undo-availability');
  // The empty path is the root, which has no slot around it that could take a copy.
  editor.duplicate([{ path: '' }]);
  expect(saved()).toBe('(bb(cd))');
});

test('only neighbours can be copied, and they are pasted into the selected component or after it', () => {
  expect(editor.copy([at(0), at(2, 0)])).toEqual([]);
  expect(events).toMatchObject([{ notification: { title: [expect.anything(), 'copyFailed'] } }]);
  const nodes = editor.cut([at(0), at(1)]);
  expect(saved()).toBe('((cd))');
  // After the cut, the container has moved from index 2 to 0, so this is "c". A text has no slots,
  // so the nodes land behind it.
  editor.select([at(0, 0)]);
  editor.paste(nodes, true);
  expect([saved(), editor.selectedComponents]).toEqual(['((cabd))', [at(0, 1), at(0, 2)]]);
  // With two components selected, nothing is inserted: the last expectation finds "a" and "b"
  // added only once, by the paste without a selection.
  editor.paste(nodes);
  expect(types()).toContain('notification');
  editor.select([]);
  editor.paste(nodes);
  expect(saved()).toBe('((cabd)ab)');
});

test('components that fit into no slot or cannot be shown change nothing', () => {
  const before = templates.getTemplate('edited');
  editor.paste([{ type: 'mox-footer-button' }]);
  editor.paste([{ type: 'unknown' }]);
  expect(types()).toEqual(['notification', 'notification']);
  // Here the unknown type is nested in a known one, and the error comes from creating the
  // components. The template must still be unchanged afterwards, without an undo entry.
  for (const nodes of [
    [html({ type: 'unknown' })],
    [{ type: 'mox-page', slots: { default: [{ type: 'unknown' }] } }],
  ])
    expect(() => editor.paste(nodes)).toThrow('Unknown component type: unknown');
  // "a" exists but index 7 does not, and one missing target is enough to leave all of them
  // unchanged.
  editor.setAttributes([{ name: 'text', value: 'x', selectedComponents: [at(0), at(7)] }]);
  expect([templates.getTemplate('edited'), editor.canUndo()]).toEqual([before, false]);

  templates.set('markup', '<p></p>');
  // One template exists but is markup instead of a component tree, the other does not exist. The
  // constructor rejects both in the same way.
  for (const name of ['markup', 'none'])
    expect(() => new TemplateEditor(host, name)).toThrow(`Template ${name} not found!`);
});

test('a pasted page replaces the whole template, and pasted buttons go into its navigation bar', () => {
  editor.paste([{ type: 'mox-page', slots: { default: [text('x')] } }]);
  expect(editor.selectedComponents).toEqual([{ path: '' }]);
  editor.paste([{ type: 'mox-footer-button' }], true);
  expect(editor.selectedComponents).toEqual([{ path: 'slots/footer-navbar/0' }]);
  const [page] = editor.getTree().nodes;
  // Slots without components are listed too, so that they appear in the tree. The ids begin with a
  // slash, unlike the paths of components.
  expect(page.groups?.map(({ id, nodes }) => [id, nodes.length])).toEqual([
    ['/slots/header-info', 0],
    ['/slots/default', 1],
    ['/slots/footer-info', 0],
    ['/slots/footer-navbar', 1],
  ]);
});

test('the attributes that all selected components have are shown', () => {
  open(html(text('a'), text('b'), { type: 'mox-button', attributes: { icon: "'mox_icons_back'" } }));
  editor.select([at(0), at(1)]);
  expect(types()).toEqual(['attributes', 'tree-selection']);
  // The paths equal those already selected, so no events are sent.
  editor.select([at(0), at(1)]);
  expect(types()).toEqual([]);
  const find = (name: string) => editor.getAttributes().find((attribute) => attribute.name === name);
  // The texts "a" and "b" differ, so no common value is shown, whereas `bold` is the same for
  // both.
  expect(find('text')).toMatchObject({ value: undefined, expressionType: 'translation' });
  expect(find('bold')).toMatchObject({ value: false });

  editor.select([at(1), at(2)]);
  expect(editor.getAttributes().map(({ name }) => name)).toEqual(['color', 'class', 'data-bind', 'style']);
  expect(find('color')).toMatchObject({ type: 'select', options: expect.arrayContaining(['light-red']) });
  // No components are named, so the selected ones are changed, and "a" keeps its attributes.
  editor.setAttributes([{ name: 'color', value: 'red' }]);
  expect(JSON.parse(templates.getTemplate('edited')!).slots.default).toMatchObject([
    text('a'),
    { attributes: { text: 'b', color: 'red' } },
    { attributes: { color: 'red' } },
  ]);

  editor.select([at(2)]);
  // The icon comes from `baseSettings` of the host. Its option keeps the quotes because the value
  // is an expression, while the caption uses the bare name. An empty option precedes it.
  expect(find('icon')).toMatchObject({
    type: 'expression',
    expressionType: 'string',
    options: ['', "'mox_icons_back'"],
    optionsText: [[''], ['icons.mox_icons_back', 'mox_icons_back']],
    optionsIcon: ['', '@mox_icons/icons_back'],
  });
  expect(find('click')).toMatchObject({ type: 'objectArray', objects: [] });
});

test('the view parts of a workflow are offered under the name of its module', () => {
  const viewParts = { greeting: { caption: 'Greeting', icon: 'x', template: () => text('a') } };
  const module = { viewParts, description: 'Welcome', routeParams: { workflow: 'welcomeWf' } };
  // The cast allows a view model with nothing but the module that the drawer needs here.
  const activeViewmodel = { module } as unknown as ShownViewmodel;
  const [, { lists }] = new TemplateEditor({ ...host, activeViewmodel }, 'edited').getDrawer().tabs;
  expect(lists[0]).toMatchObject({
    id: 'Welcome',
    caption: ['templateEditor.lists.Welcome', 'Welcome'],
    elements: [{ id: 'greeting', data: { type: 'template', template: text('a') } }],
  });
});

test('the default slot of a component is found if the component is hit outside its slots', () => {
  document.body.innerHTML = `
    <div data-mox-template-name="edited" data-mox-template-component=""><p></p>
      <div data-mox-template-slot="slots/default"><b data-mox-template-component="slots/default/0"></b></div>
      <nav data-mox-template-slot="slots/footer-navbar"></nav></div>`;
  const page = document.body.firstElementChild!;
  const pathsFrom = (selector: string) => {
    // `findSlots` expects the innermost element first. Both selected elements are direct children
    // of the page, so two entries make a complete path.
    const tree = [page.querySelector(selector)!, page];
    return findSlots(tree, 'edited').map(({ path, componentPath }) => [path, componentPath]);
  };
  expect(pathsFrom('p')).toEqual([['slots/default', '']]);
  // The navigation bar is found first, as the slot that was hit. At the page, its component
  // becomes known, and the default slot follows as a second choice.
  expect(pathsFrom('nav')).toEqual([
    ['slots/footer-navbar', ''],
    ['slots/default', ''],
  ]);
});

test('values are read and written by paths', () => {
  const settings = { menu: { entries: [{ caption: 'a' }] }, text: 'x' };
  // The second path leads through the text "x", which gives way to an object. Both calls return
  // changed copies, so `settings` stays as it was.
  const changed = withObjectValue(
    withObjectValue(settings, 'menu/entries/0/caption', 'b'),
    'text/of/menu',
    1,
  );
  expect(changed).toEqual({ menu: { entries: [{ caption: 'b' }] }, text: { of: { menu: 1 } } });
  expect(settings).toEqual({ menu: { entries: [{ caption: 'a' }] }, text: 'x' });
  // Empty path parts are skipped, and a path that goes on beyond a text yields the text itself:
  // "b", not its length 1.
  expect(getObjectValue(changed, '/menu//entries/0/caption/length')).toBe('b');
  // Quotes are removed only around a single literal. `'a' + 'b'` also begins and ends with a
  // quote, but stays whole.
  expect(["'a'", '"a\'s"', "'a' + 'b'", 'a'].map(unpackExpression)).toEqual(['a', "a's", "'a' + 'b'", 'a']);
});
