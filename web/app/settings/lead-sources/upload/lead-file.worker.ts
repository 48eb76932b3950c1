import { type LeadFile, readLeadFile, rowOf, shortenedColumns } from "@velto/leads/lead-file";
import { countReady, officerValues, writeReadyLeads } from "@velto/leads/map-file";
import { RuleError } from "@velto/utils/rule-error";
import type { LeadFileAnswer, LeadFileQuestion } from "./lead-file-reader";

const PREVIEWED = 5;

let file: LeadFile | undefined;

async function answer(question: LeadFileQuestion): Promise<unknown> {
  if (question.kind === "read") {
    file = readLeadFile(new Uint8Array(await question.file.arrayBuffer()));
    const { columnNames, rows } = file;
    return {
      columnNames,
      rowCount: rows.length,
      shortened: shortenedColumns(file),
      records: rows.slice(0, PREVIEWED).map((row) => rowOf(columnNames, row)),
    };
  }
  if (!file) throw new Error("No file was read.");
  switch (question.kind) {
    case "officers":
      return officerValues(file, question.column);
    case "count":
      return countReady(file, question.mapping);
    case "write":
      return new Blob([writeReadyLeads(file, question.mapping, question.campaign)], { type: "text/csv" });
    default:
      return question satisfies never;
  }
}

self.addEventListener("message", ({ data }: MessageEvent<LeadFileQuestion & { id: number }>) => {
  const reply = (rest: Omit<LeadFileAnswer, "id">) => self.postMessage({ id: data.id, ...rest });
  answer(data).then(
    (result) => reply({ result }),
    (error: unknown) => reply({ failure: error instanceof RuleError ? error.message : "" }),
  );
});
