import { api } from "@velto/backend/convex/_generated/api";
import { NO_TELEPHONE } from "@velto/definitions/phone-numbers";
import { EXCHANGE_CLAIM } from "@velto/voice/exchange/token";
import { SignJWT, type JWTPayload } from "jose";
import { refuse, type Endpoint } from "../endpoint";

const LIFETIME_MS = 60 * 60_000;

interface Issuer {
  key: string;
  header?: Record<string, string>;
  claims: (identity: string) => JWTPayload;
}

/** The exchange of this machine, whose tokens say where it is. */
function exchange(): Issuer | undefined {
  const { EXCHANGE_URL: url, EXCHANGE_KEY: key } = process.env;
  if (!url || !key) return undefined;
  const address = url.replace(/^http/, "ws");
  return { key, claims: (identity) => ({ sub: identity, [EXCHANGE_CLAIM]: address }) };
}

/** The telephone company's own kind of token, once its account is set. */
function provider(): Issuer | undefined {
  const { TELEPHONY_KEY = "", TELEPHONY_VOICE_KEY = "", TELEPHONY_VOICE_APP: application } = process.env;
  const account = TELEPHONY_KEY.split(":")[0];
  const [issuer, secret] = TELEPHONY_VOICE_KEY.split(":");
  if (!account || !issuer || !secret || !application) return undefined;
  return {
    key: secret,
    header: { typ: "JWT", cty: "twilio-fpa;v=1" },
    claims: (identity) => ({
      iss: issuer,
      sub: account,
      grants: { identity, voice: { incoming: { allow: true }, outgoing: { application_sid: application } } },
    }),
  };
}

/** Lets a member's device make and take calls for an hour. */
export const voiceToken: Endpoint<"voiceToken"> = async (_options, member) => {
  const issuer = provider() ?? exchange() ?? refuse(501, NO_TELEPHONE);
  const self = await (await member.backend()).query(api.organizationMemberships.getSelf, {});
  const expiresAt = Date.now() + LIFETIME_MS;
  const token = await new SignJWT({ jti: crypto.randomUUID(), ...issuer.claims(self._id) })
    .setProtectedHeader({ alg: "HS256", ...issuer.header })
    .setIssuedAt()
    .setExpirationTime(Math.floor(expiresAt / 1000))
    .sign(new TextEncoder().encode(issuer.key));
  return { token, expiresAt };
};
