import { latestExtraction, namesIn } from "../lib/documents/loanDocument";
import { changeRows } from "./migration";

/** Documents are found by whom they name. */
export const fillSearchTexts = changeRows("documents", async ({ _id }, ctx) => {
  const extraction = await latestExtraction(ctx, _id!);
  return extraction && { searchText: namesIn(extraction.fields) };
});
