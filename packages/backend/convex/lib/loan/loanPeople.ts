import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { without } from "../rows";

/** Everybody on the loan, in display order. */
export function peopleOf(ctx: QueryCtx, loanId: Id<"newLoans">): Promise<Doc<"loanPeople">[]> {
  return ctx.db
    .query("loanPeople")
    .withIndex("by_loanId_position", (q) => q.eq("loanId", loanId))
    .collect();
}

/** A person with the answers given so far, but never the Social Security number. */
export async function personRecord(ctx: QueryCtx, person: Doc<"loanPeople">) {
  const [declarations, demographics] = await Promise.all([
    ctx.db
      .query("loanPersonDeclarations")
      .withIndex("by_personId", (q) => q.eq("personId", person._id))
      .unique(),
    ctx.db
      .query("loanPersonDemographics")
      .withIndex("by_personId", (q) => q.eq("personId", person._id))
      .unique(),
  ]);
  return {
    ...without(person, "taxpayerIdentifier"),
    declarations: declarations ?? undefined,
    demographics: demographics ? { ...demographics.answers, ...without(demographics, "answers") } : undefined,
  };
}
