import { escapeAttribute, escapeText } from './markup';

/**
 * Returns the markup of one match. For a picture, `target` is its source, and `text` its alternative text. For a link,
 * they are its target and its text. For a phone number, both are the number.
 */
type Renderer = (target: string, text: string, escapeText: (text: string) => string) => string;

type Kind = 'image' | 'link' | 'phoneNo';

export interface ParseTextOptions {
  /** Returns the address of a picture, by its source in the text. */
  imageSrc?: (source: string) => string;
  /** Replaces the markup for matches of a kind. With false, these matches stay plain text. */
  renderer?: Partial<Record<Kind, Renderer | false>>;
}

interface Match {
  kind: Kind;
  start: number;
  end: number;
  target: string;
  text: string;
}

/** Reads the target from the element, so that no part of a message ever gets into an expression. */
const OPEN_TARGET = "function() { $root.software.launchApplicationByUri($element.getAttribute('href')); }";

const address = (text: string): string => escapeAttribute(text.replace(/"/g, '%22'));

/** Returns a link that runs the expression `click` instead of leaving the page. */
export const anchorMarkup = (target: string, text: string, click = OPEN_TARGET): string =>
  `<a href="${address(target)}" data-bind="click: ${escapeAttribute(click)}">${escapeText(text)}</a>`;

function runsScript(target: string): boolean {
  try {
    const { protocol } = new URL(target, 'http://localhost');
    return ['javascript:', 'vbscript:', 'data:'].includes(protocol);
  } catch {
    return false;
  }
}

/** Matches "![alternative text](source)" or "[text](target)". */
function matchImageOrLink(whole: string, start: number): Match | undefined {
  const pattern = /(!?)\[([^[\]]+)\]\(([^)]+)\)/y;
  pattern.lastIndex = start;
  const match = pattern.exec(whole);
  if (!match) return undefined;
  const [, mark, text, target] = match;
  return { kind: mark ? 'image' : 'link', start, end: pattern.lastIndex, target, text };
}

const isDigit = (character: string): boolean => character >= '0' && character <= '9';
/**
 * Whether the character can be part of a phone number. Blanks, brackets, full stops, slashes and others come directly
 * before the digits in the character table.
 */
const isDigitOrSeparator = (character: string): boolean => character >= ' ' && character <= '9';

function matchPhoneNo(whole: string, start: number): Match | undefined {
  let at = start;
  while (whole[at] === '+') at++;
  if (whole[at] === '(') at++;
  if (!isDigit(whole[at])) return undefined;
  let end = at;
  for (; isDigitOrSeparator(whole[at]); at++) if (isDigit(whole[at])) end = at + 1;
  if (whole[end] === ')') end++;
  const text = whole.slice(start, end);
  return { kind: 'phoneNo', start, end, target: text, text };
}

/** Finds all matches from left to right. The time only grows in proportion to the length of the text. */
function* findMatches(text: string): Generator<Match> {
  const lastBracket = text.lastIndexOf(')');
  const starts = /[![(\d]|\++/g;
  for (let found = starts.exec(text); found; found = starts.exec(text)) {
    const start = found.index;
    const match = (start < lastBracket && matchImageOrLink(text, start)) || matchPhoneNo(text, start);
    if (!match) continue;
    yield match;
    starts.lastIndex = match.end;
  }
}

/** Returns an information text as markup, with its pictures, links and phone numbers. */
export function parseText(text?: string | null, options: ParseTextOptions = {}): string {
  if (!text) return '';
  const { imageSrc = (source: string) => source } = options;
  const standard: Record<Kind, Renderer> = {
    image: (source, alternative) =>
      `<img src="${address(imageSrc(source))}" alt="${address(alternative)}" style="width: 100%;">`,
    link: (target, text) => anchorMarkup(target, text),
    phoneNo: (phoneNo) => anchorMarkup(`tel:${phoneNo}`, phoneNo),
  };

  let markup = '';
  let shown = 0;
  for (const { kind, start, end, target, text: matched } of findMatches(text)) {
    const render = options.renderer?.[kind] ?? standard[kind];
    if (!render || (kind === 'link' && runsScript(target))) continue;
    markup += escapeText(text.slice(shown, start)) + render(target, matched, escapeText);
    shown = end;
  }
  return markup + escapeText(text.slice(shown));
}
