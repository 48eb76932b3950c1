import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";

const WEEK_MS = 7 * 24 * 3600 * 1000;

interface Note {
  size: number;
  changedAt: number;
  /** When all of it was last read for damage. */
  checkedAt: number;
}

/**
 * Remembers how an orderly end has left a database. To look for damage means to read all of it, which takes seconds for a
 * large company, so a start that finds the file just so does without, but not for longer than a week.
 */
export class LastEnd {
  readonly needsCheck: boolean;
  private readonly file: string;
  private readonly checkedAt: number;

  constructor(file: string) {
    this.file = file;
    const checkedAt = this.findCheck();
    this.needsCheck = checkedAt === undefined;
    this.checkedAt = checkedAt ?? Date.now();
  }

  private get noteFile(): string {
    return `${this.file}-end`;
  }

  private findCheck(): number | undefined {
    try {
      const { size, changedAt, checkedAt } = JSON.parse(readFileSync(this.noteFile, "utf8")) as Note;
      const { size: newSize, mtimeMs } = statSync(this.file);
      const isAsLeft = size === newSize && changedAt === mtimeMs && !existsSync(`${this.file}-wal`);
      return isAsLeft && Math.abs(Date.now() - checkedAt) < WEEK_MS ? checkedAt : undefined;
    } catch {
      return undefined;
    }
  }

  /** To be called before anything is stored. */
  forget(): void {
    rmSync(this.noteFile, { force: true });
  }

  /** To be called once the file is closed and has all changes. */
  write(): void {
    if (existsSync(`${this.file}-wal`)) return;
    const { size, mtimeMs } = statSync(this.file);
    const note: Note = { size, changedAt: mtimeMs, checkedAt: this.checkedAt };
    writeFileSync(this.noteFile, JSON.stringify(note), { mode: 0o600 });
  }
}
