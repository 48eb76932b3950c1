import { changeRows } from "./migration";

/** The appraisal of an imported home was no value that anybody could see or change. */
export const mergePropertyValues = changeRows("loanProperties", ({ appraisedValue }) =>
  appraisedValue === undefined ? null : { estimatedValue: appraisedValue as number, appraisedValue: undefined },
);
