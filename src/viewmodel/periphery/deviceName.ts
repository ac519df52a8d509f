const PLACEHOLDERS = /\$[A-Z_]+\$/g;

/**
 * Whether a filled template is the name of a device. It is not if a placeholder was left, or if all of them were filled
 * with empty texts, because no vehicle is known then.
 */
export function namesDevice(name: string, template: string): boolean {
  const unfilled = template.replace(PLACEHOLDERS, '');
  return !!name && name.search(PLACEHOLDERS) < 0 && (name !== unfilled || template === unfilled);
}

/** Returns the plate at the end of a box's name, such as "Box <AB 12  >". */
export const readPlate = (boxName: string): string => boxName.replace('>', '').split('<')[1]?.trim() ?? '';
