import { statfsSync } from "node:fs";
import { PASSWORD_LENGTH } from "@velto/definitions/limits";

/** Screens show these messages as they come, often followed by a sentence of their own. */
const sentences: Record<string, string> = {
  INVALID_PASSWORD: "That password isn't right.",
  PASSWORD_TOO_SHORT: `Use at least ${PASSWORD_LENGTH.least} characters.`,
  PASSWORD_TOO_LONG: `Use at most ${PASSWORD_LENGTH.most} characters.`,
  CREDENTIAL_ACCOUNT_NOT_FOUND: "This account has no password.",
  INVALID_EMAIL: "Enter a valid email address.",
  ORGANIZATION_ALREADY_EXISTS: "An organization with this domain exists already. Check the domain.",
  USER_IS_ALREADY_A_MEMBER_OF_THIS_ORGANIZATION: "This person is already a member.",
  YOU_CANNOT_LEAVE_THE_ORGANIZATION_AS_THE_ONLY_OWNER: "Only an owner can remove an owner, and one owner must stay.",
  YOU_CANNOT_LEAVE_THE_ORGANIZATION_WITHOUT_AN_OWNER: "Make somebody else an owner first.",
  YOU_ARE_NOT_ALLOWED_TO_UPDATE_THIS_MEMBER: "You don't have permission to change this member.",
  YOU_ARE_NOT_ALLOWED_TO_DELETE_THIS_MEMBER: "You don't have permission to remove this member.",
  YOU_ARE_NOT_ALLOWED_TO_INVITE_USER_WITH_THIS_ROLE: "Only an owner can invite an owner.",
  YOU_ARE_NOT_ALLOWED_TO_INVITE_USERS_TO_THIS_ORGANIZATION: "You don't have permission to invite people.",
};

export const BROKEN = "Something went wrong. Try again.";
const DISK_FULL = "The disk is full. Free some space and try again.";

/** Less free space than a sign-in needs. */
const LEAST_SPACE = 1024 * 1024;

function isDiskFull(folder = process.env.VELTO_DATA ?? ".velto"): boolean {
  try {
    const { bavail, bsize } = statfsSync(folder);
    return bavail * bsize < LEAST_SPACE;
  } catch {
    return false;
  }
}

export async function withReadableRefusal(response: Response): Promise<Response> {
  const isJson = response.headers.get("content-type")?.includes("json");
  // The library says nothing at all when its database fails, as on a full disk.
  if (response.status >= 500 && !isJson)
    return Response.json({ message: isDiskFull() ? DISK_FULL : BROKEN }, { status: response.status });
  if (response.status < 400 || !isJson) return response;
  const text = await response.text();
  const headers = new Headers(response.headers);
  headers.delete("content-length");
  return new Response(rewrite(text), { status: response.status, headers });
}

function rewrite(text: string): string {
  try {
    const body = JSON.parse(text) as { code?: string; message?: string };
    if (typeof body.message !== "string") return text;
    const message = sentences[body.code ?? ""] ?? body.message.trim().replace(/[^.!?]$/, "$&.");
    return JSON.stringify({ ...body, message });
  } catch {
    return text;
  }
}
