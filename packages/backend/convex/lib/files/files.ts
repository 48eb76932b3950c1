import { parseUrl } from "@velto/utils/parse-url";
import { type UploadPurpose, UPLOADS } from "@velto/definitions/limits";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import type { Caller } from "../caller";
import { fail } from "../errors";
import { fileSignature } from "./seal";

type File = Doc<"files">;
type CallerCtx<Ctx> = Ctx & { caller: Caller };

const UPLOAD_TIME = 60 * 60_000;
const SHORT_TIME = 10 * 60_000;

interface Upload {
  purpose: UploadPurpose;
  fileName?: string;
}

const filesAddress = () => `${process.env.CONVEX_SITE_URL}/files`;

/** An address that takes one upload. The page gives the key back once the file has arrived. */
export async function issueFile(
  ctx: CallerCtx<MutationCtx>,
  { purpose, fileName }: Upload,
): Promise<{ key: string; url: string }> {
  const key = crypto.randomUUID();
  await ctx.db.insert("files", {
    purpose,
    fileName,
    key,
    contentType: UPLOADS[purpose].types.join(),
    size: UPLOADS[purpose].bytes,
    orgId: ctx.caller.organization._id,
    membershipId: ctx.caller.membership._id,
    state: "issued",
    expiresAt: Date.now() + UPLOAD_TIME,
  });
  const { sessionId } = ctx.caller;
  const query = new URLSearchParams({ u: sessionId, t: fileSignature("upload", key, sessionId) });
  return { key, url: `${filesAddress()}/upload/${key}?${query.toString()}` };
}

export function fileByKey(ctx: QueryCtx, key: string): Promise<File | null> {
  return ctx.db
    .query("files")
    .withIndex("by_key", (q) => q.eq("key", key))
    .unique();
}

/** A file that a page names, if it was uploaded for this purpose by this organisation. */
export async function takeFile(ctx: CallerCtx<QueryCtx>, key: string, purpose: File["purpose"]): Promise<File> {
  const file = await fileByKey(ctx, key);
  const isOurs = file?.orgId === ctx.caller.organization._id && file.purpose === purpose;
  return isOurs && file.state !== "issued" ? file : fail("Upload the file again.");
}

/** The page says that its upload has ended: only then may rows name the file. */
export async function confirmFile(ctx: CallerCtx<MutationCtx>, key: string, purpose: File["purpose"]): Promise<void> {
  const file = await takeFile(ctx, key, purpose);
  if (file.state === "stored") await ctx.db.patch(file._id, { state: "confirmed" });
}

/**
 * The file's address for live results. It stays the same, so that viewers don't load the file anew, and ends with the
 * session, the member's role or the file. What belongs to a loan opens for as long as the member may open that.
 */
export function fileUrl({ caller }: CallerCtx<QueryCtx>, key: string, loanId?: Id<"newLoans">): string {
  return signedUrl(caller.membership, caller.sessionId, key, loanId);
}

type Reader = Pick<Doc<"organizationMemberships">, "_id" | "role">;

export function signedUrl(reader: Reader, sessionId: string, key: string, loanId?: string): string {
  const query = new URLSearchParams({ s: signed(reader, sessionId, key, { loanId }), ...(loanId && { l: loanId }) });
  return `${fileAddress(key)}?${query.toString()}`;
}

/** Names the file in a row, and opens it for nobody. */
export const fileAddress = (key: string): string => `${filesAddress()}/${key}`;

/** The key in an address of this store, as a page gives it back or a row has kept it. */
export const keyInUrl = (url: string): string | null => parseUrl(url)?.pathname.split("/").at(-1) ?? null;

/** An address for ten minutes, which also works outside the program. */
export function shortFileUrl(
  { membership }: Pick<Caller, "membership">,
  key: string,
  options: { attachment?: boolean } = {},
): string {
  const expiry = Date.now() + SHORT_TIME;
  const query = new URLSearchParams({ s: signed(membership, "", key, { expiry }), e: String(expiry) });
  if (options.attachment) query.set("d", "1");
  return `${fileAddress(key)}?${query.toString()}`;
}

interface Limits {
  expiry?: number | undefined;
  loanId?: string | undefined;
}

export function signed({ _id, role }: Reader, sessionId: string, key: string, { expiry, loanId }: Limits): string {
  const parts = ["download", key, _id, role, sessionId, expiry ?? "", ...(loanId ? [loanId] : [])];
  return `${_id}.${sessionId}.${fileSignature(...parts)}`;
}

export async function deleteFile(ctx: MutationCtx, file: File): Promise<void> {
  if (file.storageId) await ctx.storage.delete(file.storageId);
  await ctx.db.delete(file._id);
}
