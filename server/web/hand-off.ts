import { createHash, randomBytes, timingSafeEqual } from "node:crypto";
import type { BetterAuthPlugin } from "better-auth";
import { APIError, createAuthEndpoint } from "better-auth/api";
import { setSessionCookie } from "better-auth/cookies";
import { z } from "zod";

/** What the desktop program sends along when it opens the sign-in page in the browser. */
export type HandOffRequest = { challenge: string; state: string };
type Pending = HandOffRequest & { userId: string; expiresAt: number };
export type HandOff = ReturnType<typeof createHandOff>;

const LIFETIME_MS = 3 * 60_000;
const CALLBACK = "com.veltoos.desktop://auth/callback";

/** Codes live in memory only: a restart merely means signing in once more. */
export function createHandOff(now: () => number = Date.now) {
  const codes = new Map<string, Pending>();
  return {
    /** A link that brings the browser's sign-in back into the program that asked for it. */
    issueLink(userId: string, request: HandOffRequest): string {
      for (const [code, { expiresAt }] of codes) if (expiresAt <= now()) codes.delete(code);
      const identifier = randomBytes(32).toString("base64url");
      codes.set(identifier, { ...request, userId, expiresAt: now() + LIFETIME_MS });
      const token = Buffer.from(JSON.stringify({ identifier, state: request.state })).toString("base64url");
      return `${CALLBACK}#token=${token}`;
    },
    /** Any try uses the code up, the right one and the wrong one. */
    redeem(code: string): Pending | undefined {
      const pending = codes.get(code);
      codes.delete(code);
      return pending && pending.expiresAt > now() ? pending : undefined;
    },
  };
}

export function handOffPlugin(handOff: HandOff) {
  return {
    id: "desktop-hand-off",
    endpoints: {
      exchangeDesktopCode: createAuthEndpoint(
        "/electron/token",
        {
          method: "POST",
          body: z.object({
            token: z.string().max(256),
            state: z.string().max(512),
            code_verifier: z.string().max(256),
          }),
        },
        async (ctx) => {
          const pending = handOff.redeem(ctx.body.token);
          if (!pending) {
            throw refusal(
              "NOT_FOUND",
              "INVALID_TOKEN",
              "This sign-in link was used already or has expired. Sign in again.",
            );
          }
          if (!sameText(pending.state, ctx.body.state)) {
            throw refusal("BAD_REQUEST", "STATE_MISMATCH", "This sign-in was started somewhere else. Sign in again.");
          }
          if (!sameText(pending.challenge, challengeOf(ctx.body.code_verifier))) {
            throw refusal(
              "BAD_REQUEST",
              "INVALID_CODE_VERIFIER",
              "This sign-in was started somewhere else. Sign in again.",
            );
          }
          const user = await ctx.context.internalAdapter.findUserById(pending.userId);
          if (!user) throw refusal("NOT_FOUND", "INVALID_TOKEN", "This account no longer exists.");
          const session = await ctx.context.internalAdapter.createSession(user.id);
          await setSessionCookie(ctx, { session, user });
          return ctx.json({ user: { id: user.id, name: user.name, email: user.email, image: user.image ?? null } });
        },
      ),
    },
  } satisfies BetterAuthPlugin;
}

export function challengeOf(verifier: string): string {
  return createHash("sha256").update(verifier).digest("base64url");
}

export function sameText(left: string, right: string): boolean {
  const [a, b] = [left, right].map((text) => createHash("sha256").update(text).digest());
  return timingSafeEqual(a!, b!);
}

function refusal(status: "NOT_FOUND" | "BAD_REQUEST", code: string, message: string): APIError {
  return new APIError(status, { code, message });
}
