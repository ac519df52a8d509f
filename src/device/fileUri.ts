import { PlatformError } from '../core/errors';

/**
 * The address of a file is this scheme and an absolute path. Only the platform can read the other kind of address,
 * which begins with "content://".
 */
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

/**
 * Joins segments. Throws if the address leads out of its folder: some file names come from messages, and could contain
 * "..".
 */
export function segmentsToUri(segments: readonly string[]): string {
  const uri = normalizeUri(segments.join('/'));
  // Also finds "%2e%2e", because the native side may decode it to "..".
  const read = uri.replace(/%(2e|2f|5c)/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
  if (/[\\/]\.\.(?![^\\/])/.test(read)) throw new PlatformError(`Path leads out of its folder: ${uri}`);
  return uri;
}
