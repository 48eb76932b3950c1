import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { brotliCompressSync } from "node:zlib";
import { DatabaseSync } from "@photostructure/sqlite";
import schema from "@velto/backend/convex/schema";
import { modules } from "../backend";
import { startDeployment } from "../deployment";
import { Log } from "../log";
import { Store } from "../store";
import { sampleRows } from "./sample-rows";

/** Writes the data as this version leaves it, with a few rows in each of the tables. */
export async function makeStored(target: string, tables: string[]): Promise<number> {
  const dataFolder = mkdtempSync(join(tmpdir(), "velto-stored-"));
  try {
    await (await startDeployment({ dataFolder, modules, schema })).close();
    const file = join(dataFolder, "data.sqlite");
    const log = Log.open(file);
    const store = new Store(log, schema);
    const idOf = (table: string) => store.table(table).number.toString(36).padStart(3, "0").padEnd(27, "0");
    let count = 0;
    for (const [table, validator] of store.validators()) {
      if (!tables.includes(table)) continue;
      for (const row of sampleRows(validator, idOf)) {
        store.insert(table, row);
        count++;
      }
    }
    store.commit();
    log.close();
    const database = new DatabaseSync(file);
    database.exec("PRAGMA page_size = 512; VACUUM");
    database.close();
    writeFileSync(target, brotliCompressSync(readFileSync(file)));
    return count;
  } finally {
    rmSync(dataFolder, { recursive: true });
  }
}
