/** A file that is open for this worker alone. Pages have no such thing. */
export interface SyncFile {
  getSize(): number;
  read(bytes: Uint8Array, position: { at: number }): number;
  /** Gives the number of bytes for which there was room. */
  write(bytes: Uint8Array, position: { at: number }): number;
  truncate(size: number): void;
  flush(): void;
  close(): void;
}

type WorkerFileHandle = FileSystemFileHandle & { createSyncAccessHandle(): Promise<SyncFile> };

export const openSyncFile = (handle: FileSystemFileHandle): Promise<SyncFile> =>
  (handle as WorkerFileHandle).createSyncAccessHandle();
