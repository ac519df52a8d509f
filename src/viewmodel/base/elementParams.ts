/** What an element says in its attribute "data-mox-params" about the click on it. */
// biome-ignore lint/suspicious/noExplicitAny: the workflow that gets the parameters knows them
export type ElementParams = Record<string, any>;

/** An unreadable attribute counts as an empty one. */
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
