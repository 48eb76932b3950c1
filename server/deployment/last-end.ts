import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";

const WEEK_MS = 7 * 24 * 3600 * 1000;

interface Note {
  size: number;
  changedAt: number;
  /** When the whole file was last checked for damage. */
  checkedAt: number;
}

/**
 * Remembers the state in which an orderly end has left a database. Checking for damage reads the whole file, which
 * takes seconds for a large company. A start that finds the file in that same state skips the check, for a week at
 * most.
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
