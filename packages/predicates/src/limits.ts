/** Keep a hostile or careless document from running long. */
export const LIMITS = {
  /** Levels of one expression; the root is level 1. */
  depth: 12,
  /** Nodes of one expression, and entries of one list of conditions. */
  nodes: 200,
  /** Values of one "in", "notIn" or "between". */
  operands: 100,
  /** UTF-16 code units of one text value. */
  textLength: 2000,
  /** Visits of one evaluation, and items of one set of related records. */
  evaluations: 10_000,
} as const;
