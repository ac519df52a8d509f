import type { BaseConfig } from '../../contracts/mox';

type Page = Pick<Location, 'protocol' | 'host' | 'pathname'>;

const cutLastSegment = (path: string): string =>
  path.includes('/') ? path.slice(0, path.lastIndexOf('/')) : path;

/**
 * Returns how many folders `path` is below the folder that contains `DataServices`.
 *
 * @param path the page's folder, without the folder of the app's version
 */
function countFolders(type: BaseConfig['env']['type'], path: string): number {
  if (type === 'SMART') return 1;
  return path.toLowerCase().includes('/dataservices/liveconfig/') ? 5 : 2;
}

/**
 * Derives the back-end's address from the page's address. This is only possible for editions that are served by their
 * back-end. Returns undefined for all others.
 */
export function deriveBackendUrl(type: BaseConfig['env']['type'], page?: Page): string | undefined {
  if (!/^https?:$/.test(page?.protocol ?? '') || !['SMART', 'LIVECONFIG'].includes(type)) return undefined;
  const { protocol, host, pathname } = page!;
  let path = cutLastSegment(pathname);
  if (/[\d.][^/]*$/.test(path)) path = cutLastSegment(path);
  for (let folders = countFolders(type, path); folders > 0; folders--) path = cutLastSegment(path);
  return `${protocol}//${host}${path}/DataServices/`;
}
