/** Bytes that are converted at once: a multiple of three, so that only the end is padded. */
const PIECE = 3 * 4096;

/**
 * @param url whether the text is base64url: without padding, and with the alphabet that needs no escaping in addresses
 */
export function base64ToUint8(text: string, url = false): Uint8Array<ArrayBuffer> {
  const binary = atob(url ? fromUrlAlphabet(text) : text);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < bytes.length; index++) bytes[index] = binary.charCodeAt(index);
  return bytes;
}

// `apply` is several times faster than spread arguments. That matters for databases of 100 MB.
const toBinary = (bytes: Uint8Array): string => String.fromCharCode.apply(null, bytes as unknown as number[]);

export function uint8ToBase64(bytes: Uint8Array, url = false): string {
  let text = '';
  for (let start = 0; start < bytes.length; start += PIECE)
    text += btoa(toBinary(bytes.subarray(start, start + PIECE)));
  return url ? text.replace(/\+/g, '-').replace(/\//g, '_').replace(/=+$/, '') : text;
}

/** The UTF-8 bytes of a text. */
export const stringToUint8 = (text: string): Uint8Array<ArrayBuffer> => new TextEncoder().encode(text);

function fromUrlAlphabet(text: string): string {
  if (text.length % 4 === 1) throw new Error('Illegal base64url string');
  const padding = '='.repeat((4 - (text.length % 4)) % 4);
  return text.replace(/-/g, '+').replace(/_/g, '/') + padding;
}
