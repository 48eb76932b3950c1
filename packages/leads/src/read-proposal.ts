import * as z from "zod/mini";
import { type MappingProposal, zMappingTransform } from "./import-mapping";

const zItem = z.object({
  targetField: z.string(),
  sourceColumns: z.array(z.unknown()),
  transforms: z.optional(z.array(z.unknown())),
});
const zAnswer = z.object({ fields: z.array(z.unknown()) });

/**
 * What is usable of an answer: each field once, columns that the file has, transforms that are written as they must be.
 * Null when it is no proposal at all.
 */
export function readProposal(answer: unknown, columnNames: readonly string[]): MappingProposal | null {
  const read = zAnswer.safeParse(answer);
  if (!read.success) return null;
  const fields = new Map<string, MappingProposal["fields"][number]>();
  for (const each of read.data.fields) {
    const item = zItem.safeParse(each);
    if (!item.success || fields.has(item.data.targetField)) continue;
    const { targetField, sourceColumns, transforms = [] } = item.data;
    fields.set(targetField, {
      targetField,
      sourceColumns: sourceColumns.filter(
        (column) => typeof column === "string" && columnNames.includes(column),
      ) as string[],
      transforms: transforms.flatMap((transform) => {
        const known = zMappingTransform.safeParse(transform);
        return known.success ? [known.data] : [];
      }),
    });
  }
  return { fields: [...fields.values()] };
}
