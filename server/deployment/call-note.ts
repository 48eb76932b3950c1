export interface Refusal {
  call: string;
  /** Milliseconds since 1970. */
  until: number;
}

const SIZE = 4096;

/**
 * Says which call is running now, for a reader in another thread: a function that never ends can't report itself. Long
 * arguments are cut; their beginning is enough to tell calls apart.
 */
export class CallNote {
  readonly buffer: SharedArrayBuffer;
  private readonly length: Int32Array;
  private readonly text: Uint8Array;
  private readonly refusals: Refusal[];

  constructor(buffer = new SharedArrayBuffer(SIZE + 4), refusals: Refusal[] = []) {
    this.buffer = buffer;
    this.length = new Int32Array(buffer, 0, 1);
    this.text = new Uint8Array(buffer, 4);
    this.refusals = refusals;
  }

  begin(call: string): void {
    Atomics.store(this.length, 0, encoder.encodeInto(call, this.text).written);
  }

  end(): void {
    Atomics.store(this.length, 0, 0);
  }

  read(): string | null {
    const length = Atomics.load(this.length, 0);
    return length === 0 ? null : Buffer.from(this.text.slice(0, length)).toString();
  }

  refuses(call: string): boolean {
    return this.refusals.some((refusal) => call.startsWith(refusal.call) && refusal.until > Date.now());
  }
}

const encoder = new TextEncoder();
