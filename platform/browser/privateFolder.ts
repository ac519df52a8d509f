/**
 * The root folder of the private files. It is requested early, because the browser answers slowly while the app starts.
 */
const root = navigator.storage?.getDirectory();
root?.catch(() => undefined);

/** Opens a folder below "data", where the files of the app are separate from its databases. */
export async function openFolder(path: string[], create = false): Promise<FileSystemDirectoryHandle> {
  let folder = await (await root).getDirectoryHandle('data', { create });
  for (const name of path) folder = await folder.getDirectoryHandle(name, { create });
  return folder;
}
