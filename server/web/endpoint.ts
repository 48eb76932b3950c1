import type { EndpointInput, EndpointName } from "@velto/definitions/web-endpoints";
import type { ConvexHttpClient } from "convex/browser";

/** The member whose session sent the request. */
export interface Member {
  userId: string;
  organizationId: string;
  role: string;
  /** Calls functions as this member, with the member's rights. */
  backend: () => Promise<ConvexHttpClient>;
}

/** Gets the checked words of a request; what it returns is the JSON of the answer. */
export type Endpoint<Name extends EndpointName> = (input: EndpointInput<Name>, member: Member) => unknown;

export class Refusal extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/** Answers with one sentence, which screens show as it is. */
export function refuse(status: number, message: string): never {
  throw new Refusal(status, message);
}
