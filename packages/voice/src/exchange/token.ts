/** The claim by which a token of the exchange says where that is. */
export const EXCHANGE_CLAIM = "exchange";

/** Where a token's exchange listens; nothing for a token of any other service. Its signature is the exchange's to check. */
export function exchangeAddress(token: string): string | undefined {
  try {
    const payload = token.split(".")[1]!.replaceAll("-", "+").replaceAll("_", "/");
    const claims = JSON.parse(atob(payload)) as Record<string, unknown>;
    const address = claims[EXCHANGE_CLAIM];
    return typeof address === "string" ? address : undefined;
  } catch {
    return undefined;
  }
}
