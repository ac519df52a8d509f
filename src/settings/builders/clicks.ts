/** The action of a click, to be spread into a menu or footer entry: its `click`, and the attributes that it reads. */
export interface Click {
  click: string;
  attr: string;
}

/**
 * Returns the click that opens a route on top of the current screen.
 *
 * @param parameters an object, or its JSON text if configurations contain it with other blanks
 */
export function routeTo(route: string, parameters?: object | string): Click {
  const target = `href: ${quoted(route)}`;
  const attr = parameters ? `{${target}, ${parameterAttribute(parameters)}}` : `{${target}}`;
  return { click: '$root.routeTo', attr };
}

/** Returns the click that passes a result to the current step, with more information for the step that follows. */
export function stepTo(result: string, resultAddInfo?: object): Click {
  return { click: '$root.step', attr: `{${parameterAttribute({ result, resultAddInfo })}}` };
}

/** Returns the click that opens a web address in the driver's browser. */
export function openAddress(address: string): Click {
  return { click: `function(){ $root.software.launchApplicationByUri(${quoted(address)})}`, attr: '' };
}

/** Returns only the `click` that passes a result to the current step, because it needs no attributes. */
export function step(result: string): string {
  return `function(){ $root.step(${quoted(result)})}`;
}

/** Like `step`, but with the blanks that the texts of footer buttons have in configurations. */
export function buttonStep(result: string): string {
  return `function() {$root.step(${quoted(result)})}`;
}

export function buttonStepWithSemicolon(result: string): string {
  return `function() {$root.step(${quoted(result)});}`;
}

/** Like `step`, but also passes on the information of the clicked element. */
export function dataStep(result: string): string {
  return `function(data, event) {$root.step(data, event, ${quoted(result)});}`;
}

/** Like `dataStep`, but with the blanks that edit lists have in configurations. */
export function editListStep(result: string): string {
  return `function(data, event){$root.step(data, event, ${quoted(result)});}`;
}

/** Like `dataStep`, but with the blanks of expressions that choose between two steps. */
export function choiceStep(result: string): string {
  return `function(data,event){$root.step(data,event,${quoted(result)})}`;
}

/** Returns the text in quotes, so that an expression can contain it. */
export function quoted(text: string): string {
  return `'${text.replace(/['\\]/g, '\\$&')}'`;
}

/** Returns JSON with a blank after each colon and comma, as configurations contain it. */
export function json(value: object): string {
  return JSON.stringify(value, null, 1).replace(
    /([{[]?)\n *([}\]]?)/g,
    (_, opening: string, closing: string) => opening + (opening || closing ? '' : ' ') + closing,
  );
}

function parameterAttribute(parameters: object | string): string {
  return `'data-mox-params': ${quoted(typeof parameters === 'string' ? parameters : json(parameters))}`;
}
