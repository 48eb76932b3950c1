import type { MutationCtx } from "../_generated/server";
import { insertSnapshot, notesOf } from "../lib/loan/notes";
import { loanWithKey } from "./loans";
import type { Demo } from "./people";

type Content = { type: string; attrs?: object; text?: string; marks?: { type: string }[]; content?: Content[] };

const text = (words: string, ...marks: string[]): Content => ({
  type: "text",
  text: words,
  ...(marks.length > 0 && { marks: marks.map((type) => ({ type })) }),
});
const node = (type: string, attrs: object, ...content: Content[]): Content => ({ type, attrs, content });
const paragraph = (...content: Content[]): Content => ({ type: "paragraph", content });
const task = (checked: boolean, ...content: Content[]) => node("taskItem", { checked }, paragraph(...content));

/** A team's notes about a purchase in underwriting. */
export async function addDemoNotes(ctx: MutationCtx, { orgId, members }: Demo): Promise<void> {
  const loan = await loanWithKey(ctx, orgId, "LAK-030");
  const caleb = members.get("caleb");
  if (!loan || !caleb || (await notesOf(ctx, loan._id))) return;
  const mention = { type: "mention", attrs: { id: caleb._id, label: caleb.fullName, imageUrl: null } };
  const doc: Content = {
    type: "doc",
    content: [
      node("heading", { level: 2 }, text("Before closing")),
      paragraph(
        text("Camila and Mateo want the keys "),
        text("before the school year begins", "bold"),
        text(". The seller is flexible by a week."),
      ),
      node(
        "taskList",
        {},
        task(true, text("Appraisal ordered and paid")),
        task(true, text("Letter of explanation for the March deposit")),
        task(false, text("Updated pay stub from Mateo: "), mention, text(" asks him on Thursday")),
        task(false, text("Confirm the insurance binder")),
      ),
      node("heading", { level: 2 }, text("Calls")),
      node(
        "details",
        { open: false },
        node("detailsSummary", {}, text("First call with Camila")),
        node(
          "detailsContent",
          {},
          paragraph(text("Self-employed for six years, keeps clean books. Her accountant answers within a day.")),
          paragraph(text("Prefers text messages before ten in the morning.")),
        ),
      ),
    ],
  };
  await ctx.db.insert("loanNotes", { loanId: loan._id, latestVersion: 1 });
  await insertSnapshot(ctx, { loanId: loan._id, version: 1, content: JSON.stringify(doc) });
}
