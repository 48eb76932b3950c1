import { fetchWithin } from "@velto/utils/fetch-within";

/** Longer than its own patience with a mail server. */
const PATIENCE = 30_000;
/**
 * What is sent doesn't fit, and never will. Anything else, as a key that was changed on one side, can be mended and is
 * tried again.
 */
const REFUSALS = [400, 413, 422];
/** It may have been done already, and only people can find out. */
const DOUBTFUL = 409;

/**
 * Asks the web service with the key that only the two of them know. "away": it isn't there, or something is broken for
 * now. Without a web service everything counts as done.
 */
export async function askWebService(path: string, body: object): Promise<"done" | "refused" | "doubtful" | "away"> {
  const { VELTO_WEB_ORIGIN: origin, VELTO_ADMIN_KEY: key } = process.env;
  if (!origin || !key) return "done";
  const response = await fetchWithin(PATIENCE, `${origin}/api/internal/${path}`, {
    method: "POST",
    headers: { "content-type": "application/json", authorization: `Convex ${key}` },
    body: JSON.stringify(body),
  }).catch(() => null);
  if (response?.ok) return "done";
  if (response?.status === DOUBTFUL) return "doubtful";
  return response && REFUSALS.includes(response.status) ? "refused" : "away";
}
