import { fetchWithin } from "@velto/utils/fetch-within";
import { base64FromBytes, bytesFromBase64 } from "@velto/utils/base64";
import { checkReceived } from "@velto/utils/check";
import { type GenericValidator, type Infer, v } from "convex/values";
import type { PartnerAccess } from "./choosePartner";

/** Placing an order may cost money or leave its mark on somebody's credit: none is ever sent a second time by itself. */
export interface Orders<Order, Answer> {
  /**
   * Gives null, or throws an `OrderRefusal`, when nothing was ordered. Any other error: nobody knows whether it was carried
   * out.
   */
  place: (id: string, order: Order) => Promise<Answer | null>;
  /** Asks what became of an order whose answer was lost, and orders nothing. */
  recover: (id: string, order: Order) => Promise<Answer | null>;
}

/** Longer than any answer takes: afterwards the outcome is uncertain. */
export const LONGEST_ORDER = 60_000;

/** Nothing was ordered. Its message is a sentence for members; what partners write may repeat what they were sent. */
export class OrderRefusal extends Error {}

const WRONG_KEY = "The service doesn't accept Velto's key. Ask your administrator to renew it.";
const WRONG_ORDER = "The agency refused the order. Check its login and what is known of the borrowers.";

/** Answers which say that nothing was ordered. */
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
    // Whoever isn't let in now may have been when the order was placed: only this says that there is no such order.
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

/** A file as it stands in an answer. */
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
