import { timingSafeEqual } from "node:crypto";
import { createLocalJWKSet, createRemoteJWKSet, jwtVerify, type JSONWebKeySet, type JWTPayload } from "jose";
import type { JSONValue } from "convex/values";
import type { Identity } from "./frame";

/** Who may sign access tokens. */
export interface AuthSettings {
  issuer: string;
  /** Address of the issuer's public keys, or the keys themselves. */
  jwks: string | JSONWebKeySet;
  audience?: string;
  algorithms?: string[];
}

export interface Caller {
  identity: Identity | null;
  /** Milliseconds since 1970. */
  expiry: number;
  isAdmin: boolean;
}

export const nobody: Caller = { identity: null, expiry: Infinity, isAdmin: false };

/** Names that the identity of a function spells in its own way; other claims keep theirs. */
const claimNames: Record<string, string> = {
  sub: "subject",
  iss: "issuer",
  email_verified: "emailVerified",
  family_name: "familyName",
  given_name: "givenName",
  middle_name: "middleName",
  phone_number: "phoneNumber",
  phone_number_verified: "phoneNumberVerified",
  picture: "pictureUrl",
  preferred_username: "preferredUsername",
  profile: "profileUrl",
  updated_at: "updatedAt",
  website: "websiteUrl",
  zoneinfo: "timezone",
  locale: "language",
};

/** Finds out who calls: a member by an access token, or the machine's own processes by the admin key. */
export class Gate {
  private readonly adminKey: string | undefined;
  private readonly settings: AuthSettings | undefined;
  private readonly keys: ReturnType<typeof createRemoteJWKSet> | ReturnType<typeof createLocalJWKSet> | undefined;

  constructor(settings: AuthSettings | undefined, adminKey: string | undefined) {
    this.adminKey = adminKey;
    this.settings = settings;
    if (settings) {
      const { jwks } = settings;
      this.keys = typeof jwks === "string" ? createRemoteJWKSet(new URL(jwks)) : createLocalJWKSet(jwks);
    }
  }

  async member(token: string): Promise<Caller> {
    const { settings, keys } = this;
    if (!settings || !keys) throw new Error("No issuer of access tokens is configured.");
    const { payload, protectedHeader } = await jwtVerify(token, keys, {
      issuer: settings.issuer,
      audience: settings.audience ?? "convex",
      algorithms: settings.algorithms ?? ["RS256"],
      requiredClaims: ["sub", "iat", "exp"],
    });
    if (!protectedHeader.kid || !protectedHeader.typ) throw new Error("The token's header lacks kid or typ.");
    return { identity: toIdentity(payload), expiry: payload.exp! * 1000, isAdmin: false };
  }

  /** The admin key may stand for a member: `KEY:IDENTITY` as the HTTP client sends it, or with `impersonating`. */
  admin(value: string, impersonating?: Record<string, JSONValue>): Caller {
    const [key = "", encoded] = value.split(":");
    const given = Buffer.from(key);
    const expected = Buffer.from(this.adminKey ?? "");
    if (expected.length === 0 || given.length !== expected.length || !timingSafeEqual(given, expected)) {
      throw new Error("The admin key is wrong.");
    }
    const claims =
      impersonating ??
      (encoded && (JSON.parse(Buffer.from(encoded, "base64").toString()) as Record<string, JSONValue>));
    if (!claims) return { ...nobody, isAdmin: true };
    const { subject = "", issuer = this.settings?.issuer ?? "" } = claims as { subject?: string; issuer?: string };
    return {
      identity: { tokenIdentifier: `${issuer}|${subject}`, ...claims, subject, issuer },
      expiry: Infinity,
      isAdmin: true,
    };
  }

  /** From an `Authorization` header. */
  async caller(header: string | undefined): Promise<Caller> {
    if (header === undefined) return nobody;
    const [scheme, value = ""] = header.split(" ", 2);
    if (scheme === "Convex") return this.admin(value);
    if (scheme === "Bearer") return this.member(value);
    throw new Error("The Authorization header is of an unknown kind.");
  }
}

function toIdentity(payload: JWTPayload): Identity {
  const identity: Record<string, JSONValue> = { tokenIdentifier: `${payload.iss}|${payload.sub}` };
  for (const [name, value] of Object.entries(payload)) addClaim(identity, claimNames[name] ?? name, value as JSONValue);
  return identity as Identity;
}

/** Claims within claims become `outer.inner`. */
function addClaim(identity: Record<string, JSONValue>, name: string, value: JSONValue): void {
  if (value === null || typeof value !== "object" || Array.isArray(value)) identity[name] = value;
  else for (const [inner, entry] of Object.entries(value)) addClaim(identity, `${name}.${inner}`, entry!);
}
