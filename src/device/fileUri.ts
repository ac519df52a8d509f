import { PlatformError } from '../core/errors';

/** Addresses of files: "file://" and an absolute path, or "content://" addresses, which only the platform reads. */
const SCHEME = 'file://';

export const isContentUri = (uri: string): boolean => uri.startsWith('content://');

export function normalizeUri(uri: string): string {
  if (isContentUri(uri)) return uri;
  const path = uri.startsWith(SCHEME) ? uri.slice(SCHEME.length) : uri;
  return SCHEME + `/${path}`.replace(/[\\/]+/g, '/');
}

export function uriToSegments(uri: string): string[] {
  return normalizeUri(uri).slice(SCHEME.length).split('/').filter(Boolean);
}

/** Joins segments. Throws if the address leads out of its folder, because names of files also come from messages. */
export function segmentsToUri(segments: readonly string[]): string {
  const uri = normalizeUri(segments.join('/'));
  // The native side may decode escaped characters.
  const read = uri.replace(/%(2e|2f|5c)/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
  if (/[\\/]\.\.(?![^\\/])/.test(read)) throw new PlatformError(`Path leads out of its folder: ${uri}`);
  return uri;
}
