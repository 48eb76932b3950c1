import { fetchWithin } from "@velto/utils/fetch-within";
import { base64FromBytes, bytesFromBase64 } from "@velto/utils/base64";
import { checkReceived } from "@velto/utils/check";
import { type GenericValidator, type Infer, v } from "convex/values";
import type { PartnerAccess } from "./choosePartner";

/** Orders may cost money or leave a mark on a borrower's credit: none is ever sent a second time automatically. */
export interface Orders<Order, Answer> {
  /**
   * Returns null, or throws an `OrderRefusal`, when nothing was ordered. After any other error the outcome is unknown.
   */
  place: (id: string, order: Order) => Promise<Answer | null>;
  /** Looks up an order whose answer got lost, and orders nothing. */
  recover: (id: string, order: Order) => Promise<Answer | null>;
}

/** No answer takes longer: afterwards the outcome is uncertain. */
export const LONGEST_ORDER = 60_000;

/** Nothing was ordered. The message is our own sentence for members, since a partner's may repeat what it was sent. */
export class OrderRefusal extends Error {}

const WRONG_KEY = "The service doesn't accept Velto's key. Ask your administrator to renew it.";
const WRONG_ORDER = "The agency refused the order. Check its login and what is known of the borrowers.";

/** Status codes which say that nothing was ordered. */
const REFUSALS: Record<number, string | undefined> = {
  400: WRONG_ORDER,
  401: WRONG_KEY,
  403: WRONG_KEY,
  404: "The service wasn't found at its address. Tell your administrator.",
  422: WRONG_ORDER,
  429: "The service is busy. Order again in a few minutes.",
};

interface Asked {
  method: "GET" | "POST";
  headers?: Record<string, string>;
  body?: string;
}

/** A gateway that speaks the agencies' own protocols and keeps each answer under the order's id. */
export function orderGateway<Order, Answer extends GenericValidator>(
  { address, key }: PartnerAccess,
  answer: Answer,
): Orders<Order, Infer<Answer>> {
  const ask = async (path: string, { headers, ...request }: Asked): Promise<Infer<Answer> | null> => {
    const response = await fetchWithin(LONGEST_ORDER, `${address}${path}`, {
      ...request,
      headers: { ...headers, authorization: `Bearer ${key}` },
    });
    const refusal = REFUSALS[response.status];
    if (refusal && request.method === "POST") throw new OrderRefusal(refusal);
    // A refused login proves nothing about the order: only this answer says that it doesn't exist.
    if (response.status === 404) return null;
    if (!response.ok) throw new Error(`The order gateway answered with status ${response.status}.`);
    return checkReceived(answer, await response.json());
  };
  return {
    place: (id, order) =>
      ask("", {
        method: "POST",
        headers: { "content-type": "application/json", "idempotency-key": id },
        body: JSON.stringify(order),
      }),
    recover: (id) => ask(`/${encodeURIComponent(id)}`, { method: "GET" }),
  };
}

/** A file within an answer. */
export const vReturnedFile = v.object({
  title: v.string(),
  type: v.string(),
  kind: v.optional(v.string()),
  /** Base64. */
  content: v.string(),
});
export type ReturnedFile = Infer<typeof vReturnedFile>;

const CONTENT_TYPES: Record<string, string> = {
  pdf: "application/pdf",
  xml: "application/xml",
  html: "text/html",
  json: "application/json",
};

export function fileBlob({ type, content }: Pick<ReturnedFile, "type" | "content">): Blob {
  return new Blob([bytesFromBase64(content)], { type: CONTENT_TYPES[type] ?? "text/plain" });
}

export const base64Of = (content: string | Uint8Array): string =>
  base64FromBytes(typeof content === "string" ? new TextEncoder().encode(content) : content);
