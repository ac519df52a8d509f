/** What a click does, to be spread into a menu or footer entry: its `click`, and the attributes that it reads. */
export interface Click {
  click: string;
  attr: string;
}

/** Opens a route on top of the current screen. Parameters can also be JSON, where configurations spell it differently. */
export function routeTo(route: string, parameters?: object | string): Click {
  const target = `href: ${quoted(route)}`;
  const attr = parameters ? `{${target}, ${parameterAttribute(parameters)}}` : `{${target}}`;
  return { click: '$root.routeTo', attr };
}

/** Gives the current step a result, with more information for the step that follows. */
export function stepTo(result: string, resultAddInfo?: object): Click {
  return { click: '$root.step', attr: `{${parameterAttribute({ result, resultAddInfo })}}` };
}

/** Opens a web address in the driver's browser. */
export function openAddress(address: string): Click {
  return { click: `function(){ $root.software.launchApplicationByUri(${quoted(address)})}`, attr: '' };
}

/** The `click` alone, where it needs no attributes: gives the current step a result. */
export function step(result: string): string {
  return `function(){ $root.step(${quoted(result)})}`;
}

/** As `step`, in the spelling of footer buttons. */
export function buttonStep(result: string): string {
  return `function() {$root.step(${quoted(result)})}`;
}

/** As `buttonStep`, with a semicolon. */
export function closedStep(result: string): string {
  return `function() {$root.step(${quoted(result)});}`;
}

/** As `step`, and hands on the information that the clicked element carries. */
export function dataStep(result: string): string {
  return `function(data, event) {$root.step(data, event, ${quoted(result)});}`;
}

/** As `dataStep`, in the spelling of edit lists. */
export function looseStep(result: string): string {
  return `function(data, event){$root.step(data, event, ${quoted(result)});}`;
}

/** As `dataStep`, in the spelling of a choice between two of them. */
export function tightStep(result: string): string {
  return `function(data,event){$root.step(data,event,${quoted(result)})}`;
}

/** A text as a literal of the expression language. */
export function quoted(text: string): string {
  return `'${text.replace(/['\\]/g, '\\$&')}'`;
}

/** JSON with a blank after each colon and comma, as configurations write it. */
export function json(value: object): string {
  return JSON.stringify(value, null, 1).replace(
    /([{[]?)\n *([}\]]?)/g,
    (_, opening: string, closing: string) => opening + (opening || closing ? '' : ' ') + closing,
  );
}

function parameterAttribute(parameters: object | string): string {
  return `'data-mox-params': ${quoted(typeof parameters === 'string' ? parameters : json(parameters))}`;
}
