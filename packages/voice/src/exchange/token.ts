/** The claim by which a token of the exchange says where that is. */
export const EXCHANGE_CLAIM = "exchange";

interface Claims {
  readonly [EXCHANGE_CLAIM]?: unknown;
  /** In seconds. */
  readonly exp?: unknown;
}

/** What a token says. Its signature is the exchange's to check. */
function claimsOf(token: string): Claims {
  try {
    const payload = token.split(".")[1]!.replaceAll("-", "+").replaceAll("_", "/");
    return JSON.parse(atob(payload)) as Claims;
  } catch {
    return {};
  }
}

/** Where a token's exchange listens; nothing for a token of any other service. */
export function exchangeAddress(token: string): string | undefined {
  const address = claimsOf(token)[EXCHANGE_CLAIM];
  return typeof address === "string" ? address : undefined;
}

export const expiryOf = (token: string): number => Number(claimsOf(token).exp) * 1000;
