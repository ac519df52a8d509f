/**
 * The part of the library that the app uses. The published types include those of Node, with functions that old web
 * views lack.
 */
declare module 'qrcode' {
  export function toDataURL(
    text: string,
    options: { margin: number },
    callback: (error: Error | null | undefined, uri: string) => void,
  ): void;
}
