// @vitest-environment jsdom
import { applyBindings } from 'knockout';
import { expect, test } from 'vitest';
import { type ParseTextOptions, parseText } from './parseText';

/** Shows a text as a screen does, and taps every link. Returns the page and the opened targets. */
function show(text: string, options?: ParseTextOptions) {
  const opened: string[] = [];
  const page = document.createElement('div');
  page.innerHTML = parseText(text, options);
  // The standard click expression calls this root, which records the target instead of opening it.
  applyBindings({ software: { launchApplicationByUri: (uri: string) => opened.push(uri) } }, page);
  for (const anchor of page.querySelectorAll('a')) anchor.click();
  return { page, opened };
}

test('phone numbers and links open their target, and the rest is text', () => {
  const text = 'Ring <b>+49 (0) 731 / 12-34</b> or see [the <plan>](https://a.example/?a=1&lt;=2)! & 5';
  const { page, opened } = show(text);
  // The number stops at "<", which comes after "9" in the character table. A single 5 already
  // counts as a number, but the digits in the address do not, because the search resumes after the
  // whole link.
  expect(opened).toEqual(['tel:+49 (0) 731 / 12-34', 'https://a.example/?a=1&lt;=2', 'tel:5']);
  expect(page.textContent).toBe('Ring <b>+49 (0) 731 / 12-34</b> or see the <plan>! & 5');
});

// A quote in a target becomes %22, so it cannot end the attribute. The URL parser drops the tab,
// so that target still counts as a script.
test.each([
  ['[a](https://a.example/"onclick="x)', ['https://a.example/%22onclick=%22x']],
  ["[a]('+alert`x`+')", ["'+alert`x`+'"]],
  ['[a](java\tscript:x) [b](data:text/html,x)', []],
  ['![" onerror="x](" onerror="x)', []],
  ['<img onerror=x> ++ ( ) [] [a]()', []],
])('no part of the text %s is executed', (text, opened) => {
  const shown = show(text);
  expect(shown.opened).toEqual(opened);
  const names = [...shown.page.querySelectorAll('*')].flatMap((element) => element.getAttributeNames());
  // These are the attributes that parseText writes itself, so an injected onerror would be left
  // over.
  expect(names.filter((name) => !['href', 'data-bind', 'src', 'alt', 'style'].includes(name))).toEqual([]);
});

test('pictures, links and phone numbers can be shown in another way, or as text', () => {
  const text = '![map](m.png) [a & b](x) 5';
  const options: ParseTextOptions = {
    imageSrc: (source) => `file:///data/${source}`,
    renderer: { link: (target, text, escapeText) => `<u>${target}: ${escapeText(text)}</u>`, phoneNo: false },
  };
  expect(parseText(text, options)).toBe(
    '<img src="file:///data/m.png" alt="map" style="width: 100%;"> <u>x: a &amp; b</u> 5',
  );
  // A match that is switched off does not advance `shown`, so its text is escaped with the next
  // stretch.
  expect(parseText(text, { renderer: { image: false, link: false, phoneNo: false } })).toBe(
    '![map](m.png) [a &amp; b](x) 5',
  );
  expect(parseText(undefined)).toBe('');
});

// These pieces offer a possible start again and again. If each start scanned the whole rest, the
// time would grow with the square of the length.
test.each(['[a](', '+', '1,', '![', '(', '1+'])(
  'a long text that consists of %j does not block the screen',
  async (piece) => {
    const measure = () => {
      const start = performance.now();
      parseText(piece.repeat(50_000));
      return performance.now() - start;
    };
    // A busy machine may delay one attempt, but not all.
    await expect.poll(measure).toBeLessThan(1_000);
  },
);
