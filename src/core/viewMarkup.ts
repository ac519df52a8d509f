import { bindAttributeExpressions } from './bindings/markupExtensions';

/** Elements without an end tag. */
const VOID_ELEMENTS = 'area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr';

/** Templates may close elements at once, as in `<span data-bind="text: name"/>`; browsers read that as a start tag. */
const SELF_CLOSED = new RegExp(
  `<(?!(?:${VOID_ELEMENTS})[\\s/])([a-z][^\\s/>]*)((?:"[^"]*"|'[^']*'|[^"'>])*?)/>`,
  'gi',
);

/** The nodes of a markup text; what stands before its first and after its last element is left out. */
export function parseMarkup(text: string): Node[] {
  const template = document.createElement('template');
  const [markup = ''] = /<[\s\S]*>/.exec(text) ?? [];
  template.innerHTML = markup.replace(SELF_CLOSED, '<$1$2></$1>');
  if (markup.includes('{{')) bindExpressionsIn(template);
  return [...template.content.childNodes];
}

function bindExpressionsIn({ content }: HTMLTemplateElement): void {
  bindAttributeExpressions(findElements(content, '*'));
  // Scripts hold templates as text, for the binding `template`.
  for (const script of findElements(content, 'script[type="text/html"]')) {
    const inner = document.createElement('template');
    inner.innerHTML = script.textContent ?? '';
    bindExpressionsIn(inner);
    script.textContent = inner.innerHTML;
  }
}

/** All elements within a page that match, also those in its "template" elements, which hold them apart. */
export function findElements(parent: ParentNode, selector: string): Element[] {
  const elements = [...parent.querySelectorAll(selector)];
  for (const template of parent.querySelectorAll('template'))
    elements.push(...findElements(template.content, selector));
  return elements;
}

/**
 * Puts what a page defines into the places that its frame keeps for it. A definition is a "template" element, named
 * by its id, or any element with "data-mox-template-def"; a place has the same name in "data-mox-template".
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
