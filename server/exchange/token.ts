import { errors, jwtVerify } from "jose";

export interface TokenHolder {
  readonly membershipId: string;
  readonly expiresAt: number;
}

export type TokenReader = (token: string) => Promise<TokenHolder | "expired" | "invalid">;

/** The web service makes the tokens, with the key that both programs got at the start. */
export const tokenReader =
  (key: string): TokenReader =>
  async (token) => {
    try {
      const { payload } = await jwtVerify(token, new TextEncoder().encode(key), { algorithms: ["HS256"] });
      if (!payload.sub || !payload.exp) return "invalid";
      return { membershipId: payload.sub, expiresAt: payload.exp * 1000 };
    } catch (error) {
      if (error instanceof errors.JWTExpired) return "expired";
      if (error instanceof errors.JOSEError) return "invalid";
      throw error;
    }
  };
