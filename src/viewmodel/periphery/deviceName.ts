const PLACEHOLDERS = /\$[A-Z_]+\$/g;

/** Whether a template has become the name of a device: without its vehicle it is that of none. */
export function namesDevice(name: string, template: string): boolean {
  const unfilled = template.replace(PLACEHOLDERS, '');
  return !!name && name.search(PLACEHOLDERS) < 0 && (name !== unfilled || template === unfilled);
}

/** The plate of the vehicle whose box has the name: it stands at the end, as in "Box <AB 12  >". */
export const readPlate = (boxName: string): string => boxName.replace('>', '').split('<')[1]?.trim() ?? '';
