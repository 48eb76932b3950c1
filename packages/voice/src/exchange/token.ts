/** The claim in which a token of the exchange holds its address. */
export const EXCHANGE_CLAIM = "exchange";

interface Claims {
  readonly [EXCHANGE_CLAIM]?: unknown;
  /** In seconds. */
  readonly exp?: unknown;
}

/** Reads a token's claims. Its signature is checked by the exchange. */
function claimsOf(token: string): Claims {
  try {
    const payload = token.split(".")[1]!.replaceAll("-", "+").replaceAll("_", "/");
    return JSON.parse(atob(payload)) as Claims;
  } catch {
    return {};
  }
}

/** The address of the exchange that made the token; nothing for any other service's token. */
export function exchangeAddress(token: string): string | undefined {
  const address = claimsOf(token)[EXCHANGE_CLAIM];
  return typeof address === "string" ? address : undefined;
}

export const expiryOf = (token: string): number => Number(claimsOf(token).exp) * 1000;
