import type { CsvRow } from "@velto/leads/import-mapping";
import type { FileMapping } from "@velto/leads/map-file";

export type LeadFileQuestion =
  | { kind: "read"; file: File }
  | { kind: "officers"; column: string }
  | { kind: "count"; mapping: FileMapping }
  | { kind: "write"; mapping: FileMapping; campaign: string };

export interface LeadFileAnswer {
  id: number;
  result?: unknown;
  /** A sentence for the member; undefined for an unforeseen error. */
  failure?: string;
}

export interface LeadFileFacts {
  columnNames: string[];
  rowCount: number;
  /** Columns whose long numbers a spreadsheet has rounded, each with an example. */
  shortened: (readonly [column: string, cell: string])[];
  /** The first lines. */
  records: CsvRow[];
}

/** Why a file can't be read, as a sentence for the member. */
export class UnreadableFile extends Error {
  override name = "UnreadableFile";
}

/**
 * Reads a file of leads in a worker: going through a hundred thousand lines takes seconds, and each choice of a column
 * does so again.
 */
export class LeadFileReader {
  readonly #worker = new Worker(new URL("./lead-file.worker.ts", import.meta.url), { type: "module" });
  readonly #waiting = new Map<number, (answer: LeadFileAnswer) => void>();
  #last = 0;
  #isClosed = false;

  constructor() {
    this.#worker.addEventListener("message", ({ data }: MessageEvent<LeadFileAnswer>) => this.#settle(data));
    this.#worker.addEventListener("error", () => {
      for (const id of this.#waiting.keys()) this.#settle({ id, failure: "" });
    });
  }

  #settle(answer: LeadFileAnswer): void {
    this.#waiting.get(answer.id)?.(answer);
    this.#waiting.delete(answer.id);
    this.#endIfIdle();
  }

  #endIfIdle(): void {
    if (this.#isClosed && this.#waiting.size === 0) this.#worker.terminate();
  }

  async #ask<Result>(question: LeadFileQuestion): Promise<Result> {
    const id = ++this.#last;
    const { result, failure } = await new Promise<LeadFileAnswer>((resolve) => {
      this.#waiting.set(id, resolve);
      this.#worker.postMessage({ id, ...question });
    });
    if (failure !== undefined) throw new UnreadableFile(failure);
    return result as Result;
  }

  read = (file: File) => this.#ask<LeadFileFacts>({ kind: "read", file });
  officers = (column: string) => this.#ask<string[]>({ kind: "officers", column });
  count = (mapping: FileMapping) => this.#ask<number>({ kind: "count", mapping });
  write = (mapping: FileMapping, campaign: string) => this.#ask<Blob>({ kind: "write", mapping, campaign });

  /** Earlier requests are still answered: an import under way goes on without the dialog. */
  close(): void {
    this.#isClosed = true;
    this.#endIfIdle();
  }
}
