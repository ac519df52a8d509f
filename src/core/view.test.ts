// @vitest-environment jsdom
import { observable } from 'knockout';
import { beforeEach, expect, test, vi } from 'vitest';
import { ReportingLevel } from '../device/logRecord';
import { Reporting } from '../device/reporting';
import { AppStack } from './appStack';
import { BusyStack } from './busyStack';
import { Container } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';
import type { Module } from './module';
import { Router } from './router';
import { StepResult } from './stepResult';
import { ViewStep } from './steps/viewStep';
import { language } from './testing/testLanguage';
import { templates } from './testing/testTemplates';
import { addTestRoute, vmOf } from './testing/testVm';
import { registerTemplate } from './userPackage';
import { View } from './view';
import type { StepParams } from './workflowDefinition';

const stack = Container.get(AppStack);
const busyStack = Container.get(BusyStack);
/**
 * Silenced but still recorded, because `View.bind` hands each binding error to `notifyError` and
 * the tests read the calls.
 */
const notifyError = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockImplementation(() => undefined);
const report = vi.spyOn(Container.get(Reporting), 'report').mockImplementation(() => undefined);
/**
 * Resolves in a later task, after the promise callbacks that are already queued. Tests await it
 * after `step`, because the next page is not shown at once.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

/** Returns the faults in the log. */
const faults = () =>
  report.mock.calls.flatMap(([level, , , , text, values]) =>
    level === ReportingLevel.CRITICAL ? [`${text} ${values}`] : [],
  );

beforeEach(() => {
  // Each `destroy` has to take the module off the stack, or this loop would not end.
  for (let top = stack.getTopItem(); top; top = stack.getTopItem()) top.destroy();
  // `View.load` appends pages to the element with this id. The start page is no `View`: it loses
  // its active class when the first view is shown, but it stays in the document and counts as a
  // `.mox-page`.
  document.body.innerHTML = '<div id="zel3pagecontainer"><p class="mox-page mox-active-page">start</p></div>';
  // Comes last, so that calls made while the old modules are destroyed do not count for the next
  // test. The silent implementations stay in place.
  vi.clearAllMocks();
});

const activePages = () => [...document.querySelectorAll('.mox-active-page')];
const activeText = () => activePages().map((page) => page.textContent);

/** Opens a module with several pages: "next" leads to the next one, "prev" to the one before. */
function open(name: string, pages: Record<string, StepParams>, members: object = {}): Module {
  // The order of the keys is the order of the pages. With `name` and `last`, "next" leads from
  // `name` to `last`, and from `last` to `end`, as there is no further id.
  const ids = Object.keys(pages);
  addTestRoute(name, {
    extendViewmodel: () => members,
    steps: [
      ...ids.map((id) => ({ id, type: 'viewStep' as const, params: pages[id] })),
      { id: 'end', type: 'functionStep', params: {}, final: true },
    ],
    flow: [
      { steps: 'start', results: 'every', followStep: ids[0] },
      { steps: 'every', results: 'prev', followStep: 'prev' },
      ...ids.map((id, index) => ({ steps: id, results: 'next', followStep: ids[index + 1] ?? 'end' })),
      { steps: 'every', results: 'every', followStep: 'end' },
    ],
  });
  // The first page is on the screen when this returns, so tests look at it without `settle`.
  return Container.get(Router).routeTo(name)!;
}

test('a page shows the view model, replaces the page before and ends with its first result', async () => {
  // The `b` closes itself. Read as a plain start tag it would enclose the "!", and the text
  // binding would overwrite that. The byte order mark before the first element must not show up in
  // the page either.
  registerTemplate('pages/name', '\ufeff<div><b data-bind="text: name"/>!</div>');
  registerTemplate('pages/last', '<div>last</div>');
  const name = observable('Ann');
  const events: unknown[] = [];
  const module = open('a', { name: { template: 'pages/name' }, last: { template: 'pages/last' } }, { name });
  const [first] = activePages();
  expect([first.textContent, first.getAttribute('data-mox-step')]).toEqual(['Ann!', 'name']);
  name('Bea');
  expect(activeText()).toEqual(['Bea!']);

  // The listeners are added after the page was shown, so its first "pageshow" and "pageactive" are
  // not among the events.
  for (const type of ['pageshow', 'pageactive', 'pagehide'])
    first.addEventListener(type, () => events.push(type));
  module.step('next');
  // The step already has its result. If this one counted, the flow's last rule would lead to `end`
  // instead of `last`.
  module.step('nonsense');
  await settle();
  expect([activeText(), events]).toEqual([['last'], ['pagehide']]);
  module.step('prev');
  await settle();
  // "Bea!" and the events of the listeners from above show that "prev" brings back the same
  // element rather than a new page.
  expect([activeText(), events]).toEqual([['Bea!'], ['pagehide', 'pageshow', 'pageactive']]);

  module.destroy();
  // The one page left is the start page from `beforeEach`.
  expect([document.querySelectorAll('.mox-page').length, View.topMostViewId]).toEqual([1, null]);
  expect(events[3]).toBe('pagehide');
});

test('a page that only confirms finished work is replaced when its route is called again', async () => {
  for (const name of ['work', 'done']) registerTemplate(`pages/${name}`, `<p>${name}</p>`);
  const last = open('a', { work: { template: 'pages/work' }, done: { template: 'pages/done' } });
  const openAgain = () => Container.get(Router).routeTo('a')!;
  // The module is not done yet, so calling its route again returns the same module and leaves its
  // page alone.
  expect(openAgain()).toBe(last);
  last.step('next');
  await settle();
  expect(activeText()).toEqual(['done']);
  last.isDone = true;
  const next = openAgain();
  expect(activeText()).toEqual(['work']);
  // The promise of the old module resolves although nobody gave its page a result.
  expect((await last.getPromise()).result).toBe('replaced');
  expect(openAgain()).toBe(next);
  next.destroy();
  // The start page does not become active again: it lost its class when the first view was shown,
  // and destroying a view does not give it back.
  expect(activeText()).toEqual([]);
});

test('the page of a covered module is shown again later, and until then its events do not leave it', () => {
  registerTemplate('pages/plain', '<div><a>plain</a></div>');
  const shown = vi.fn();
  ViewStep.showViewEvent.add(shown);
  const lower = open('lower', { page: { template: 'pages/plain' } });
  const [page] = activePages();
  const upper = open('upper', { page: { template: 'pages/plain' } });
  expect(activePages()).not.toContain(page);
  const onClick = vi.fn();
  document.addEventListener('click', onClick);
  // The covered page is still in the document, so the click bubbles up to its root. There
  // `stopIfCovered` ends it, because `View.topMostViewId` belongs to the upper page.
  page.querySelector('a')!.click();
  expect(onClick).not.toHaveBeenCalled();

  upper.destroy();
  page.querySelector('a')!.click();
  expect(onClick).toHaveBeenCalledOnce();
  expect(activePages()).toEqual([page]);
  // The expected order of the event: `lower` when it opens, `upper` on top of it, and `lower`
  // again once `upper` is destroyed.
  const showing = [lower, upper, lower].map(vmOf);
  // Compares by identity, as two view models could look equal. `every` is also true for an empty
  // list, so the number of calls is checked separately.
  expect(shown.mock.calls.every(([viewmodel], index) => viewmodel === showing[index])).toBe(true);
  expect(shown).toHaveBeenCalledTimes(3);
  // The signal is static and would keep the listener for later tests.
  ViewStep.showViewEvent.remove(shown);
});

test('a page shows its own parts in header and footer, and includes the templates that its step names', async () => {
  registerTemplate('frame/header', '<header><h1 class="wide" data-mox-template="caption"></h1></header>');
  registerTemplate(
    'frame/footer',
    '<footer><div class="bar" data-mox-template="bar"/><i data-mox-template="info">none</i></footer>',
  );
  registerTemplate('parts/a', '<p>A<span data-mox-include="parts/b"></span></p>');
  registerTemplate('parts/b', '<b>B</b>');
  // "caption" is defined twice. `executeTemplates` reads "template" elements first and marked
  // elements second, so the bound span replaces "old". "unused" has no place and disappears.
  // ":part" is looked up in the includes of the step, which have no "absent".
  registerTemplate(
    'pages/framed',
    `<div>
      <template id="caption"><span class="text">old</span></template>
      <span class="text" data-mox-template-def="caption" data-bind="text: title"></span>
      <div data-mox-template-def="unused">unused</div>
      <div data-mox-include="frame/header"></div>
      <div data-mox-include=":part"></div><div data-mox-include=":absent">kept</div>
      <template id="bar"><a data-mox-include="parts/b"></a><a class="x">2</a></template>
      <div data-mox-include="frame/footer"></div>
      <div data-mox-include="frame/missing"></div>
    </div>`,
  );
  open('a', { page: { template: 'pages/framed', includes: { part: 'parts/a' } } }, { title: 'Title' });
  const html = activePages()[0].innerHTML;
  // Comments, bindings and whitespace before tags are removed to compare the structure. Copies
  // take over the classes of their place: "text" becomes "text wide", and both elements of "bar"
  // get the class "bar". The place "info" has no definition and keeps its content.
  expect(html.replace(/<!--.*?-->|\s+(?=<|$)| data-bind=".*?"/g, '')).toBe(
    '<header><span class="text wide">Title</span></header>' +
      '<p>A<b>B</b></p><div data-mox-include=":absent">kept</div>' +
      '<footer><b class="bar">B</b><a class="x bar">2</a><i data-mox-template="info">none</i></footer>',
  );
  expect(html).toContain('<!--Template-Include Start: parts/a--><p>');
  // An unknown name after a colon, like ":absent", is not reported; a missing file is.
  expect(faults()).toEqual(['Template not found, skipping. filename,frame/missing']);
});

test('an element in the live preview names the template of the settings that it comes from', () => {
  vi.stubGlobal('baseConfig', { env: { type: 'LIVECONFIG' } });
  templates.set('part', '<p>1</p><p>2</p>');
  registerTemplate('pages/preview', '<div><i data-mox-include="masterData/templates/part"/></div>');
  open('a', { page: { template: 'pages/preview' } });
  // The included template has two outer elements, and both must carry its name.
  const named = document.querySelectorAll('[data-mox-template-name="masterData/templates/part"]');
  expect([...named].map(({ textContent }) => textContent)).toEqual(['1', '2']);
  vi.unstubAllGlobals();
});

test('a template that includes itself is not included again', () => {
  registerTemplate('pages/loop', '<div>loop <p data-mox-include="parts/loop"></p></div>');
  registerTemplate('parts/loop', '<p>again<b data-mox-include="pages/loop.html"></b></p>');
  open('a', { page: { template: 'pages/loop' } });
  // The text shows where the circle is cut: "loop " from the page, "again" from the part, "loop "
  // from the page included once more. There the part is refused.
  expect(activeText()).toEqual(['loop againloop ']);
  expect(faults()).toContainEqual(expect.stringMatching(/^Template includes itself, skipping\./));
});

test('a page follows changes of the language and of its templates in the settings', () => {
  templates.set(
    'list/page',
    '<div><i data-i18n="title"></i><p data-mox-include="masterData/templates/list/row"/></div>',
  );
  const rendered = vi.fn();
  View.viewRenderedEvent.add(rendered);
  const module = open('a', { page: { template: 'masterData/templates/list/page' } });
  // `list/row` does not exist yet, so only the title is visible.
  expect(activeText()).toEqual(['title (en)']);
  language.switchTo('de');
  expect(activeText()).toEqual(['title (de)']);

  // The page is loaded again although this template was missing before, so `loadedTemplates` must
  // also hold names that were not found.
  templates.set('list/row', '{"type": "mox-html", "attributes": {"attributes": {"title": "row"}}}');
  expect(activePages()[0].querySelector('[title=row]')?.getAttribute('data-mox-template-name')).toBe(
    'list/row',
  );
  templates.set('list/other', 'other');
  // Once for opening and once for `list/row`. A change of language only translates the existing
  // elements, and `list/other` is not part of the page.
  expect(rendered).toHaveBeenCalledTimes(2);

  // Loading again replaced the element, so it has to be fetched anew. After `destroy` it keeps its
  // German text, because the view no longer listens.
  const [page] = activePages();
  module.destroy();
  language.switchTo('en');
  templates.set('list/row', '');
  expect([page.textContent, rendered.mock.calls.length]).toEqual(['title (de)', 2]);
  View.viewRenderedEvent.remove(rendered);
});

test('a page that cannot be bound blocks input until it is corrected or closed', () => {
  templates.set('faulty', '<div data-bind="text: missing"></div>');
  const module = open('a', { page: { template: 'masterData/templates/faulty' } });
  expect(notifyError.mock.calls[0][0]).toMatchObject({ message: expect.stringContaining('missing') });
  expect(busyStack.items.length).toBe(1);
  templates.set('faulty', '<div>sound</div>');
  expect([activeText(), busyStack.items]).toEqual([['sound'], []]);
  // The page is on top while it is loaded again, so `load` activates it and input is blocked at
  // once.
  templates.set('faulty', '<div data-bind="text: missing"></div>');
  expect(busyStack.items.length).toBe(1);
  module.destroy();
  expect(busyStack.items).toEqual([]);
});

test('a page is shown without an included template that is faulty', () => {
  registerTemplate('pages/headed', '<div><p data-mox-include=":header"></p>content</div>');
  templates.set('faulty', '<p data-bind="text: missing"></p>');
  open('a', { page: { template: 'pages/headed', includes: { header: 'masterData/templates/faulty' } } });
  // Only the first attempt fails. The page is then loaded with no includes, which leaves the place
  // of the header empty.
  expect(notifyError).toHaveBeenCalledOnce();
  expect([activeText(), busyStack.items]).toEqual([['content'], []]);
  // The view remembers the template names of the complete page, so correcting the header brings it
  // back.
  templates.set('faulty', '<p>sound </p>');
  expect(activeText()).toEqual(['sound content']);
});

test('a page with a fault of its own blocks input, even if its included templates are correct', () => {
  registerTemplate('parts/header', '<p>header </p>');
  const body = '<p data-mox-include=":header"></p>content';
  templates.set('own', `<div data-bind="text: missing">${body}</div>`);
  open('a', { page: { template: 'masterData/templates/own', includes: { header: 'parts/header' } } });
  // Both attempts fail, with and without the header, but they share one busy item.
  expect(busyStack.items.length).toBe(1);
  templates.set('own', `<div>${body}</div>`);
  expect([activeText(), busyStack.items]).toEqual([['header content'], []]);
});

test('a page that cannot be bound blocks input only while it is on the screen', async () => {
  registerTemplate('pages/plain', '<div>plain</div>');
  templates.set('faulty', '<div data-bind="text: missing"></div>');
  const module = open('a', {
    plain: { template: 'pages/plain' },
    faulty: { template: 'masterData/templates/faulty' },
  });
  const go = async (result: string) => {
    module.step(result);
    await settle();
    return busyStack.items.length;
  };
  // Leaving the faulty page raises "pagehide", which lifts the block; returning to it blocks
  // again.
  expect([await go('next'), await go('prev'), await go('next')]).toEqual([1, 0, 1]);
  const upper = open('upper', { page: { template: 'pages/plain' } });
  expect(busyStack.items).toEqual([]);
  upper.destroy();
  expect(busyStack.items.length).toBe(1);

  expect(await go('prev')).toBe(0);
  // The hidden page is loaded again and fails again, but `load` activates only the topmost view,
  // so nothing is blocked.
  templates.set('faulty', '<div data-bind="text: other"></div>');
  expect(busyStack.items).toEqual([]);
  templates.set('faulty', '<div>sound</div>');
  expect([await go('next'), activeText()]).toEqual([0, ['sound']]);
});

test.each<[string, StepParams, unknown]>([
  ['a missing template is an error', { template: 'pages/none' }, 'error'],
  ['a fixed result needs no template', { template: 'pages/none', result: 'seen' }, 'seen'],
  ['a fixed result does not wait for the user', { template: 'pages/plain', result: () => 'seen' }, 'seen'],
  ['a template with an unknown component is an error', { template: 'masterData/templates/odd' }, 'error'],
  ['a page without anything on it is an error', { template: 'masterData/templates/blank' }, 'error'],
  [
    'a page that cannot be bound is an error if the step skips faulty pages',
    { template: 'masterData/templates/faulty', skipsFaultyPage: true },
    'error',
  ],
])('%s', async (_, params, result) => {
  registerTemplate('pages/plain', '<div></div>');
  templates.set('odd', '{"type": "mox-odd"}');
  templates.set('blank', ' ');
  templates.set('faulty', '<div data-bind="text: missing"></div>');
  // Nobody calls `step` here: the step produces its result by itself, and the flow's last rule
  // leads to `end`.
  expect(await open('a', { page: params }).getPromise()).toEqual(new StepResult(result));
  expect(busyStack.items).toEqual([]);
});

test('a step that runs again keeps its page unless it is made of other templates', async () => {
  registerTemplate('pages/part', '<div><p data-mox-include=":part"></p></div>');
  registerTemplate('parts/a', '<p>A</p>');
  registerTemplate('parts/b', '<p>B</p>');
  // The functions take their values from the view model at each run, so changed members can lead
  // to other templates.
  const params: StepParams = {
    template: ({ template }) => template ?? 'pages/part',
    includes: ({ part }) => ({ part }),
    viewParams: ({ part }) => ({ part }),
    settingsName: 'list',
  };
  const module = open('a', { page: params, next: { template: 'parts/a' } }, { part: 'parts/a' });
  // Leaves the page, changes the view model in the meantime and comes back, which runs the step a
  // second time.
  const runAgain = async (members: object) => {
    module.step('next');
    await settle();
    vmOf(module).extend(members);
    module.step('prev');
    await settle();
    return activePages()[0];
  };
  const [page] = activePages();
  expect(await runAgain({})).toBe(page);
  expect((await runAgain({ part: 'parts/b' })).textContent).toBe('B');
  expect(vmOf(module).stepData.page).toMatchObject({ stepParams: { part: 'parts/b' }, settingsName: 'list' });
  expect((await runAgain({ template: 'parts/a' })).textContent).toBe('A');
  // The start page, the page of `next` and one page of the repeated step. Pages that were replaced
  // are gone.
  expect(document.querySelectorAll('.mox-page').length).toBe(3);
});

test('a page keeps its step data even if a nested workflow has a step of the same name', async () => {
  registerTemplate('pages/plain', '<div></div>');
  const page = (text: string) => ({
    id: 'page',
    type: 'viewStep' as const,
    params: { template: 'pages/plain', viewParams: { text } },
  });
  const end = { id: 'end', type: 'functionStep' as const, params: {}, final: true };
  addTestRoute('inner', {
    steps: [page('inner'), end],
    flow: [
      { steps: 'start', results: 'every', followStep: 'page' },
      { steps: 'page', results: 'every', followStep: 'end' },
    ],
  });
  addTestRoute('outer', {
    steps: [page('outer'), { id: 'within', type: 'workflowStep', params: { workflow: 'inner' } }],
    flow: [
      { steps: ['start', 'within'], results: 'every', followStep: 'page' },
      { steps: 'page', results: 'every', followStep: 'within' },
    ],
  });
  const module = Container.get(Router).routeTo('outer')!;
  const shown: unknown[] = [];
  // Each "next" moves between the workflows: from the outer page into `within`, and from the inner
  // page to its `end` and so back to the outer page. Both steps are called `page`; only their
  // `text` differs.
  for (let turn = 0; turn < 3; turn++) {
    shown.push(vmOf(module).getViewStepData(activePages()[0]).stepParams);
    module.step('next');
    await settle();
  }
  expect(shown).toEqual([{ text: 'outer' }, { text: 'inner' }, { text: 'outer' }]);
});

test('a second tap on the same mark within half a second is ignored', () => {
  registerTemplate(
    'pages/marks',
    `<div data-bind="foreach: ['a', 'b']">
    <a class="mox-mark" data-bind="click: function () { $root.taps.push($data); }"><i class="mox_icons_marked"></i></a>
  </div>`,
  );
  const taps: string[] = [];
  open('marks', { marks: { template: 'pages/marks' } }, { taps });
  const icons = document.querySelectorAll('.mox-active-page i');
  const tap = (index: number, timeStamp: number) => {
    const click = new MouseEvent('click', { bubbles: true });
    // `timeStamp` is read-only on events, so a property of the event itself hides it.
    icons[index].dispatchEvent(Object.defineProperty(click, 'timeStamp', { value: timeStamp }));
  };
  tap(0, 1000);
  tap(0, 1200);
  // 499 ms after the first tap, so still ignored. Times are measured from the last accepted tap,
  // not from the ignored one at 1200.
  tap(0, 1499);
  expect(taps).toEqual(['a']);
  // Exactly 500 ms after the accepted tap at 1000, which is no longer below the limit.
  tap(0, 1500);
  tap(1, 1600);
  // Only 200 ms after the last tap on this mark, but the other mark was tapped in between, and
  // only the latest mark is remembered.
  tap(0, 1700);
  expect(taps).toEqual(['a', 'a', 'b', 'a']);
});
