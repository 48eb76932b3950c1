const join = (parts: readonly string[]) => parts.map((part) => `/${encodeURIComponent(part)}`).join("");

/** The address of a loan, or of one of its pages: `loanPath(loanKey, "borrowers", personId)`. */
export const loanPath = (loanKey: string, ...page: readonly string[]): string => join(["loans", loanKey, ...page]);
