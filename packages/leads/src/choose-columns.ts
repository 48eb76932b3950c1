import { VELTO_FIELDS } from "./import-fields";
import type { ImportFieldMapping, MappingProposal } from "./import-mapping";

const NAMES: readonly string[] = ["primaryBorrower.firstName", "primaryBorrower.lastName"];

/**
 * The proposal, with the columns that a member has chosen instead, by field. A name with a column of its own is taken whole:
 * only one column for both holds a full name, which has to be split.
 */
export function chooseColumns(
  proposal: MappingProposal | undefined,
  chosen: ReadonlyMap<string, readonly string[]>,
): ImportFieldMapping[] {
  const mappings = VELTO_FIELDS.map((field): ImportFieldMapping => {
    const proposed = proposal?.fields.find(({ targetField }) => targetField === field.name);
    const sourceColumns = chosen.get(field.name) ?? proposed?.sourceColumns ?? [];
    return { field, sourceColumns, transforms: proposed?.transforms ?? [] };
  });
  const names = mappings.filter(({ field }) => NAMES.includes(field.name));
  if (!NAMES.some((name) => chosen.has(name))) return mappings;
  const isFullName = new Set(names.map(({ sourceColumns }) => sourceColumns.join("\n"))).size === 1;
  return mappings.map((mapping) => {
    if (!names.includes(mapping) || (!isFullName && !chosen.has(mapping.field.name))) return mapping;
    const others = mapping.transforms.filter(({ type }) => type !== "splitName");
    return { ...mapping, transforms: isFullName ? [...others, { type: "splitName" }] : others };
  });
}
