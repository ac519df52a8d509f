import { bindAttributeExpressions } from './bindings/markupExtensions';

/** Elements without an end tag. */
const VOID_ELEMENTS = 'area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr';

/** Templates may close elements at once, as in `<span data-bind="text: name"/>`; browsers read that as a start tag. */
const SELF_CLOSED = new RegExp(
  `<(?!(?:${VOID_ELEMENTS})[\\s/])([a-z][^\\s/>]*)((?:"[^"]*"|'[^']*'|[^"'>])*?)/>`,
  'gi',
);

/** Returns the nodes of a markup text. Any text before the first and after the last element is left out. */
export function parseMarkup(text: string): Node[] {
  const template = document.createElement('template');
  const [markup = ''] = /<[\s\S]*>/.exec(text) ?? [];
  template.innerHTML = markup.replace(SELF_CLOSED, '<$1$2></$1>');
  if (markup.includes('{{')) bindExpressionsIn(template);
  return [...template.content.childNodes];
}

function bindExpressionsIn({ content }: HTMLTemplateElement): void {
  bindAttributeExpressions(findElements(content, '*'));
  // Scripts contain templates as text, for the binding `template`.
  for (const script of findElements(content, 'script[type="text/html"]')) {
    const inner = document.createElement('template');
    inner.innerHTML = script.textContent ?? '';
    bindExpressionsIn(inner);
    script.textContent = inner.innerHTML;
  }
}

/** Returns all matching elements in a page, even those in "template" elements, which a normal search does not find. */
export function findElements(parent: ParentNode, selector: string): Element[] {
  const elements = [...parent.querySelectorAll(selector)];
  for (const template of parent.querySelectorAll('template'))
    elements.push(...findElements(template.content, selector));
  return elements;
}

/**
 * Puts the parts that a page defines into their places, for example in its header. A part is a "template" element with
 * the name as id, or any element with the name in "data-mox-template-def". Its place has the same name in
 * "data-mox-template".
 */
export function executeTemplates(page: ParentNode): void {
  const definitions = new Map<string | null, Node[]>();
  const sources: Element[] = [];
  for (const template of page.querySelectorAll('template')) {
    definitions.set(template.id, [...template.content.childNodes, ...template.childNodes]);
    sources.push(template);
  }
  for (const element of page.querySelectorAll('[data-mox-template-def]')) {
    definitions.set(element.getAttribute('data-mox-template-def'), [element]);
    element.removeAttribute('data-mox-template-def');
    sources.push(element);
  }

  for (const place of page.querySelectorAll('[data-mox-template]')) {
    const definition = definitions.get(place.getAttribute('data-mox-template'));
    if (!definition) continue;
    const copies = definition.map((node) => node.cloneNode(true));
    for (const copy of copies) if (copy instanceof Element) copy.classList.add(...place.classList);
    place.replaceWith(...copies);
  }
  for (const source of sources) source.remove();
}
