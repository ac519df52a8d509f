/** Runs in the page: finds elements that a driver could not read or touch. */

/** The smallest size that a thumb in a glove can hit, in pixels. */
const SMALLEST_TARGET = 48;
/** The smallest font sizes that can be read at a glance, in pixels. */
const SMALLEST_FONT = { text: 14, icon: 22 };
/** The lowest contrasts that the guidelines for accessible pages allow. */
const LEAST_CONTRAST = { text: 4.5, icon: 3 };

type Color = [red: number, green: number, blue: number, alpha: number];

function readColor(text: string): Color {
  const [red, green, blue, alpha = 1] = (text.match(/[\d.]+/g) ?? []).map(Number);
  return [red, green, blue, alpha];
}

function getBackground(element: Element | null): Color {
  if (!element) return [255, 255, 255, 1];
  const color = readColor(getComputedStyle(element).backgroundColor);
  return color[3] === 1 ? color : getBackground(element.parentElement);
}

function getLuminance(color: Color): number {
  const [red, green, blue] = color.map((part) => {
    const share = part / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function getContrast(element: Element): number {
  const luminances = [readColor(getComputedStyle(element).color), getBackground(element)].map(getLuminance);
  return (Math.max(...luminances) + 0.05) / (Math.min(...luminances) + 0.05);
}

const isTarget = (element: Element): boolean =>
  element.matches('input, textarea, .mox-btn') || /click'?:/.test(element.getAttribute('data-bind') ?? '');

/** Whether an Arabic or Hebrew sentence does not end on its left. */
function endsOnWrongSide(element: Element): boolean {
  const node = element.lastChild;
  const text = node?.nodeValue?.trimEnd() ?? '';
  if (!node || !/[\u0590-\u06ff][.:!?]+$/.test(text)) return false;
  const leftOf = (index: number) => {
    const range = document.createRange();
    range.setStart(node, index);
    range.setEnd(node, index + 1);
    return range.getBoundingClientRect().left;
  };
  return leftOf(text.length - 1) > leftOf(text.length - 2);
}

function findFaultsOf(element: HTMLElement): string[] {
  const { left, right, width, height } = element.getBoundingClientRect();
  const { overflowX, overflowY, fontSize } = getComputedStyle(element);
  const text = [...element.childNodes]
    .map((node) => (node.nodeType === Node.TEXT_NODE ? node.nodeValue?.trim() : ''))
    .join('');
  const isIcon = element.matches('[class*="mox_icons_"]');
  const kind = text ? 'text' : isIcon && 'icon';
  const isDisabled = !!element.closest('[disabled]');
  // A text that was typed into a field may be cut off, because it can be scrolled.
  const isTyped = element instanceof HTMLInputElement && element.value !== '';
  const isCutX = !isTyped && overflowX !== 'visible' && element.scrollWidth > element.clientWidth + 1;
  const isCutY = overflowY === 'hidden' && element.scrollHeight > element.clientHeight + 1;

  const faults = {
    'has no translation': /^[a-z]\w*(\.\w+)+$/.test(text),
    'leaves the screen': kind && (left < -1 || right > innerWidth + 1),
    'is cut off': isCutX || isCutY,
    'is too small to be touched': isTarget(element) && Math.min(width, height) < SMALLEST_TARGET,
    'is too small to be read': kind && Number.parseFloat(fontSize) < SMALLEST_FONT[kind],
    'ends on the wrong side': kind === 'text' && endsOnWrongSide(element),
    'is too pale': !isDisabled && kind && getContrast(element) < LEAST_CONTRAST[kind],
  };
  const name = `${element.localName}.${element.className} "${element.textContent?.trim().slice(0, 40)}"`;
  return Object.entries(faults)
    .filter(([, isFound]) => isFound)
    .map(([fault]) => `${name} ${fault}`);
}

/** Returns all faults of the active page. */
export const findFaults = (): string[] =>
  [...document.querySelectorAll<HTMLElement>('.mox-active-page *')]
    .filter((element) => element.getClientRects().length > 0)
    .flatMap(findFaultsOf);
