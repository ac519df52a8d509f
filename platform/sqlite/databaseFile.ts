import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

/** In bytes, of what is written at once. */
const PIECE = 65536;

/** The file of an open database, behind the back of the engine. */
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

  /** Zeros take the room. A file that is only made longer may have none when something is written there. */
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

  /** What a function of the engine writes to an address. */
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
