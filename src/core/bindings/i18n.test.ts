// @vitest-environment jsdom
import { observable } from 'knockout';
import { beforeEach, expect, test } from 'vitest';
import { LanguageModule } from '../../contracts/languageModule';
import { Container } from '../dependencyInjection';
import { showPage, texts, update } from './testing/testPage';

/**
 * Typed expressions would push into this array. It is emptied in place, because the view model and
 * `window` hold the same object.
 */
const ran: unknown[] = [];
beforeEach(() => {
  ran.length = 0;
  Object.assign(texts, {
    'vehicle.title': 'Vehicle __plate__',
    'vehicle.hint': 'Driver&#39;s <strong>plate</strong>',
    'vehicle.help':
      '<p style="direction: rtl; color: red">Profile < 3 mm</p><ul><li>A</li></ul><img src="x">',
  });
});

test('keys are shown as texts, with their namespace and values', () => {
  const title = observable<string | undefined>('title');
  const { find } = showPage(
    `<p data-bind="i18n: title, i18n-ns: 'vehicle', i18n-options: { plate: plate }"></p>`,
    {
      title,
      plate: observable('<b>A</b> & Co'),
    },
  );
  const heading = find('p');
  expect(heading.textContent).toBe('Vehicle <b>A</b> & Co');
  expect(heading.getAttribute('data-i18n')).toBe('vehicle.title');
  expect(JSON.parse(heading.getAttribute('data-i18n-options') as string)).toEqual({ plate: '<b>A</b> & Co' });

  // An undefined key removes `data-i18n` but leaves the options. The direct call below translates
  // the element once more, as if the language had changed, and must find no key to show.
  title(undefined);
  update();
  Container.get(LanguageModule).translateDOMElement(heading);
  expect(heading.textContent).toBe('');
});

test('allowed markup in texts is applied, and an input gets its placeholder as plain text', () => {
  const { find } = showPage(
    `<div data-bind="i18n: 'vehicle.help'"></div><input data-bind="i18n: '[placeholder]vehicle.hint'">`,
  );
  // Of the markup in the text, `direction` and the list stay, while `color` and the image are
  // dropped. The "<" before a space is kept as a character.
  expect(find('div').innerHTML).toBe('<p style="direction: rtl">Profile &lt; 3 mm</p><ul><li>A</li></ul>');
  // The prefix `[placeholder]` sends the text to that attribute, where tags would be visible. So
  // `<strong>` is gone and `&#39;` has become an apostrophe.
  expect(find<HTMLInputElement>('input').placeholder).toBe("Driver's plate");
});

test.each([
  '<div data-bind="text: ran.push(1)">A</div>',
  '<div data-bind-class="text: ran.push(1)">A</div>',
  '<div style="{{ ran.push(1) }}">A</div>',
  '<div style="text-align: {{ ran.push(1) }}">A</div>',
  '<img src="x" onerror="ran.push(1)">A',
  '[onclick]ran.push(1); A',
])('a typed %s is only text and not executed', (typed) => {
  const { page } = showPage('<p data-bind="i18n: typed"></p><input data-bind="i18n: typed">', { typed, ran });
  // Inline handlers such as `onerror` look up names in `window`, not in the view model. Without
  // this line they would fail on `ran` instead of leaving a trace in it.
  Object.assign(window, { ran });
  page.querySelector('p')?.click();
  expect(page.textContent).toContain('A');
  expect(page.querySelectorAll('p [data-bind], p [data-bind-class], p [style], img, [onclick]')).toHaveLength(
    0,
  );
  expect(ran).toEqual([]);
});

test.each([
  'Profile <minimum, 2 < 3 & <5 bar',
  'Profile <minimum> left',
  '<img src=x onerror=alert(1)>',
  '<script>1</script> <!-- ko if: 0 -->',
])('a typed %s is shown completely', (typed) => {
  const { find } = showPage('<p data-bind="i18n: typed"></p>', { typed });
  // The comparison is exact, so a part such as "<minimum" must not be swallowed as an unfinished
  // tag.
  expect(find('p').textContent).toBe(typed);
});
