/** An open file, which nobody else can open meanwhile. Only workers can use it. */
export interface SyncFile {
  getSize(): number;
  read(bytes: Uint8Array, position: { at: number }): number;
  /** Returns the number of written bytes. It is smaller than the length if there is not enough room. */
  write(bytes: Uint8Array, position: { at: number }): number;
  truncate(size: number): void;
  flush(): void;
  close(): void;
}

type WorkerFileHandle = FileSystemFileHandle & { createSyncAccessHandle(): Promise<SyncFile> };

export const openSyncFile = (handle: FileSystemFileHandle): Promise<SyncFile> =>
  (handle as WorkerFileHandle).createSyncAccessHandle();
