import type { TemplateTagField } from "@velto/definitions/template-tags";

/**
 * The label without its group's name, which is shown beside it: "Borrower First Name" of "Borrower" is "First Name".
 */
export const getTemplateTagLabel = ({ label, group }: Pick<TemplateTagField, "label" | "group">): string =>
  label.startsWith(`${group} `) ? label.slice(group.length + 1) : label;
