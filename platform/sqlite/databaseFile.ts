import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

/** The number of bytes that are written at once. */
const PIECE = 65536;

/** Changes the file of an open database directly, without an SQL statement. */
export class DatabaseFile {
  private readonly pointer: number;
  private readonly methods: Record<'$xFileSize' | '$xTruncate' | '$xWrite', number>;

  constructor(
    private readonly sqlite3: Sqlite3Static,
    database: Database,
  ) {
    const { capi } = sqlite3;
    this.pointer = this.read('*', (target) =>
      capi.sqlite3_file_control(database.pointer!, 'main', capi.SQLITE_FCNTL_FILE_POINTER, target),
    );
    const { $pMethods } = new capi.sqlite3_file(this.pointer);
    this.methods = new capi.sqlite3_io_methods($pMethods) as never;
  }

  /** In bytes. */
  get size(): number {
    return this.read('i64', (target) => this.call('$xFileSize', target));
  }

  shorten(size: number): void {
    this.call('$xTruncate', BigInt(size));
  }

  /**
   * Fills the file with zeros up to this size. If it were only made longer, the storage might have no room when the
   * engine writes there.
   */
  lengthen(size: number): void {
    const { wasm } = this.sqlite3;
    const end = this.size;
    if (size <= end) return;
    const zeros = wasm.alloc(PIECE) as number;
    wasm.heap8u().fill(0, zeros, zeros + PIECE);
    let failure = 0;
    for (let at = end; at < size && !failure; at += PIECE)
      failure = this.call('$xWrite', zeros, Math.min(PIECE, size - at), BigInt(at));
    wasm.dealloc(zeros);
    if (failure) throw new Error('database or disk is full');
  }

  private call(method: keyof DatabaseFile['methods'], ...args: (number | bigint)[]): number {
    return this.sqlite3.wasm.functionEntry(this.methods[method])!(this.pointer, ...args);
  }

  /** Returns the value that a function of the engine writes to the given address. */
  private read(type: '*' | 'i64', write: (target: number) => void): number {
    const { pstack, peek } = this.sqlite3.wasm;
    const before = pstack.pointer;
    const target = pstack.alloc(8) as number;
    write(target);
    const value = Number(peek(target, type));
    pstack.restore(before);
    return value;
  }
}
