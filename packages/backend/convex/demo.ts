import { literals } from "convex-helpers/validators";
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import type { ActionCtx, MutationCtx } from "./_generated/server";
import { addDemoDocuments, DEMO_DOCUMENTS, demoPapers, loanWithoutDocuments } from "./demo/documents";
import { LARGE_BATCH, LARGE_LOANS, addLargeBatch, arrangeLargeTeams } from "./demo/large";
import { addDemoLoans } from "./demo/loans";
import { BRAND_COLOR, SQUARE_LOGO, TEXT_LOGO } from "./demo/logos";
import { membersByName, WEBSITE } from "./demo/people";
import { furnishSecondOrganization } from "./demo/secondOrganization";
import { furnishOrganization } from "./demo/setting";
import { addDemoWork } from "./demo/work";
import { fail } from "./lib/errors";
import { insertLeadSource, leadSourceBySlug } from "./lib/organization/leadSources";
import { organizationByAuthId } from "./lib/organization/mirrorRows";
import { settingsOf } from "./marketingSettings";
import { vReadPart } from "./partners/documentReading";
import { drawPapers } from "./partners/samplePapers";
import { internalAction, internalMutation, internalQuery } from "./lib/functions";

const vSize = literals("demo", "large", "empty");

/**
 * Fills the first organisation after its accounts were made. Every step finds what an interrupted run left, so that
 * calling it again completes the work.
 */
export const create = internalAction({
  args: { organizationAuthId: v.string(), size: vSize },
  handler: async (ctx, { organizationAuthId, size }): Promise<null> => {
    const now = Date.now();
    const step = { organizationAuthId, now };
    if (size === "empty") {
      await ctx.runMutation(internal.demo.startEmpty, step);
      return null;
    }
    await ctx.runMutation(internal.demo.furnish, step);
    if (await ctx.runQuery(internal.demo.needsLogos, { organizationAuthId })) {
      const [square, text] = await Promise.all(
        [SQUARE_LOGO, TEXT_LOGO].map(({ svg }) => ctx.storage.store(new Blob([svg], { type: "image/svg+xml" }))),
      );
      await ctx.runMutation(internal.demo.addLogos, { organizationAuthId, square: square!, text: text! });
    }
    await ctx.runMutation(internal.demo.addLoans, step);
    await ctx.runMutation(internal.demo.addWork, step);
    for (const loanKey of Object.keys(DEMO_DOCUMENTS)) await drawDocuments(ctx, { ...step, loanKey });
    if (size === "large") {
      for (let from = 0; from < LARGE_LOANS; from += LARGE_BATCH) {
        await ctx.runMutation(internal.demo.addBatch, { ...step, from });
        if ((from + LARGE_BATCH) % 1000 === 0) console.log(`${from + LARGE_BATCH} of ${LARGE_LOANS} loans`);
      }
    }
    return null;
  },
});

async function drawDocuments(ctx: ActionCtx, step: { organizationAuthId: string; now: number; loanKey: string }) {
  const borrower: string | null = await ctx.runQuery(internal.demo.needsDocuments, step);
  if (borrower === null) return;
  const drawn = await Promise.all(
    (DEMO_DOCUMENTS[step.loanKey] ?? []).map(async (document) => {
      const { bytes, parts } = await drawPapers(demoPapers(document, borrower, step.now));
      const storageId = await ctx.storage.store(new Blob([bytes], { type: "application/pdf" }));
      return { storageId, size: bytes.byteLength, fields: parts.flatMap(({ fields }) => fields) };
    }),
  );
  await ctx.runMutation(internal.demo.addDocuments, { ...step, drawn });
}

const vStep = { organizationAuthId: v.string(), now: v.number() };

async function organizationFor(ctx: MutationCtx, authId: string): Promise<Doc<"organizations">> {
  return (await organizationByAuthId(ctx, authId)) ?? fail("This organization hasn't arrived yet.");
}

/** A company on its first day: its own team, and one place where leads come from. */
export const startEmpty = internalMutation({
  args: vStep,
  handler: async (ctx, { organizationAuthId }) => {
    const { _id: orgId } = await organizationFor(ctx, organizationAuthId);
    if (await leadSourceBySlug(ctx, orgId, WEBSITE.slug)) return;
    await insertLeadSource(ctx, { ...WEBSITE, orgId });
  },
});

export const furnish = internalMutation({
  args: vStep,
  handler: async (ctx, { organizationAuthId, now }) => {
    const organization = await organizationFor(ctx, organizationAuthId);
    await furnishOrganization(ctx, organization);
    const admin = (await membersByName(ctx, organization._id)).get("nora");
    if (!admin) return;
    const memberships = await ctx.db
      .query("organizationMemberships")
      .withIndex("by_userId_orgId", (q) => q.eq("userId", admin.userId))
      .collect();
    for (const membership of memberships) {
      const other = await ctx.db.get(membership.orgId);
      if (other?.slug === "osprey-hollow") await furnishSecondOrganization(ctx, other, membership, now);
    }
  },
});

export const needsLogos = internalQuery({
  args: { organizationAuthId: v.string() },
  handler: async (ctx, { organizationAuthId }) => {
    const organization = await organizationByAuthId(ctx, organizationAuthId);
    return organization !== null && (await settingsOf(ctx, organization._id)) === null;
  },
});

export const addLogos = internalMutation({
  args: { organizationAuthId: v.string(), square: v.id("_storage"), text: v.id("_storage") },
  handler: async (ctx, { organizationAuthId, square, text }) => {
    const { _id: orgId } = await organizationFor(ctx, organizationAuthId);
    const insertLogo = async (purpose: "squareLogo" | "textLogo", storageId: Id<"_storage">) => {
      const key = crypto.randomUUID();
      await ctx.db.insert("files", {
        key,
        orgId,
        purpose,
        storageId,
        contentType: "image/svg+xml",
        state: "confirmed",
      });
      return key;
    };
    await ctx.db.insert("marketingSettings", {
      orgId,
      subdomain: "tallowbridge",
      brandColor: BRAND_COLOR,
      squareLogoStorageKey: await insertLogo("squareLogo", square),
      squareLogoWidth: SQUARE_LOGO.width,
      squareLogoHeight: SQUARE_LOGO.height,
      textLogoStorageKey: await insertLogo("textLogo", text),
      textLogoWidth: TEXT_LOGO.width,
      textLogoHeight: TEXT_LOGO.height,
    });
  },
});

export const addLoans = internalMutation({
  args: vStep,
  handler: async (ctx, { organizationAuthId, now }) => {
    await addDemoLoans(ctx, (await organizationFor(ctx, organizationAuthId))._id, now);
  },
});

export const addWork = internalMutation({
  args: vStep,
  handler: async (ctx, { organizationAuthId, now }) => {
    const { _id: orgId } = await organizationFor(ctx, organizationAuthId);
    const admin = (await membersByName(ctx, orgId)).get("nora");
    if (admin) await addDemoWork(ctx, admin, now);
  },
});

export const addBatch = internalMutation({
  args: { ...vStep, from: v.number() },
  handler: async (ctx, { organizationAuthId, now, from }) => {
    const { _id: orgId } = await organizationFor(ctx, organizationAuthId);
    if (from === 0) await arrangeLargeTeams(ctx, orgId);
    await addLargeBatch(ctx, orgId, from, now);
  },
});

const vDocumentStep = { ...vStep, loanKey: v.string() };

/** Whose papers are still to be drawn. */
export const needsDocuments = internalQuery({
  args: vDocumentStep,
  handler: async (ctx, { organizationAuthId, loanKey }) => {
    const organization = await organizationByAuthId(ctx, organizationAuthId);
    const loan = organization && (await loanWithoutDocuments(ctx, organization._id, loanKey));
    return loan?.borrowerName ?? null;
  },
});

export const addDocuments = internalMutation({
  args: {
    ...vDocumentStep,
    drawn: v.array(v.object({ storageId: v.id("_storage"), size: v.number(), fields: vReadPart.fields.fields })),
  },
  handler: async (ctx, { organizationAuthId, loanKey, now, drawn }) => {
    const { _id: orgId } = await organizationFor(ctx, organizationAuthId);
    const loan = await loanWithoutDocuments(ctx, orgId, loanKey);
    const reviewer = (await membersByName(ctx, orgId)).get("nora");
    const documents = DEMO_DOCUMENTS[loanKey];
    if (loan && reviewer && documents) await addDemoDocuments(ctx, loan, reviewer, { documents, drawn, now });
  },
});
