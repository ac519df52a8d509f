export const trimArrayValues = (texts: readonly string[]): string[] => texts.map((text) => text.trim());

export const stringStartsWith = (text: string, prefix: string): boolean => text.startsWith(prefix);

/**
 * Whether a whole text matches a pattern, as with LIKE in SQL: "%" stands for any characters, "_" for one. Upper and
 * lower case are the same.
 */
export function stringLike(text: string | null | undefined, pattern: string): boolean {
  if (!text) return false;
  const source = pattern
    .replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
    .replace(/%+/g, '[^]*')
    .replace(/_/g, '[^]');
  return new RegExp(`^${source}$`, 'iu').test(text);
}

/** Returns the text with its first letter in upper case. Other values are returned unchanged. */
export function ucFirst<T>(text: T): T {
  return typeof text === 'string' ? ((text.charAt(0).toUpperCase() + text.slice(1)) as T & string) : text;
}

export function lcFirst<T>(text: T): T {
  return typeof text === 'string' ? ((text.charAt(0).toLowerCase() + text.slice(1)) as T & string) : text;
}

/**
 * Compares versions part by part: "1.10" is greater than "1.9.2", and "1.9.2" is greater than "1.9". The result is
 * negative, 0 or positive. A part that is no number comes before all numbers.
 */
export function compareVersions(a?: string | null, b?: string | null): number {
  if ((a ?? '') === (b ?? '')) return 0;
  const [left, right] = [a, b].map((version) =>
    (version ?? '').split('.').map((part) => {
      const number = Number.parseInt(part, 10);
      return Number.isNaN(number) ? -1 : number;
    }),
  );
  const difference = left.map((part, index) => part - (right[index] ?? part)).find((d) => d !== 0);
  return difference ?? left.length - right.length;
}
