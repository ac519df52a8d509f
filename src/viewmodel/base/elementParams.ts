/** Parameters for a click on an element, from its attribute "data-mox-params". */
// biome-ignore lint/suspicious/noExplicitAny: the workflow that gets the parameters knows them
export type ElementParams = Record<string, any>;

/** Returns undefined if the element has no parameters, and an empty object if they cannot be read. */
export function readElementParams(element: EventTarget | null | undefined): ElementParams | undefined {
  const text = element instanceof Element ? element.getAttribute('data-mox-params') : null;
  if (text === null) return undefined;
  try {
    const params = JSON.parse(text);
    return typeof params === 'object' && params ? params : {};
  } catch {
    return {};
  }
}
