/** Asked for at once: while the app starts, the browser takes its time. */
const root = navigator.storage?.getDirectory();
root?.catch(() => undefined);

/** The folder keeps the files apart from those of the database. */
export async function openFolder(path: string[], create = false): Promise<FileSystemDirectoryHandle> {
  let folder = await (await root).getDirectoryHandle('data', { create });
  for (const name of path) folder = await folder.getDirectoryHandle(name, { create });
  return folder;
}
