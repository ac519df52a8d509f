/** What the app uses of it. The published types bring those of Node, and with them functions that old web views lack. */
declare module 'qrcode' {
  export function toDataURL(
    text: string,
    options: { margin: number },
    callback: (error: Error | null | undefined, uri: string) => void,
  ): void;
}
