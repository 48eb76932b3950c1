import { changeRows } from "./migration";

/** A title belongs to somebody's membership, which has it already. */
export const titleOfEachCompany = changeRows("users", ({ title }) =>
  title === undefined ? null : { title: undefined },
);
