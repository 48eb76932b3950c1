import * as z from "zod/mini";
import { sequenceTextInputSchema } from "@velto/sequences/sequence-text";
import { LONGEST } from "./limits";
import type { Right } from "./rights";

export const API_PARSE_LOAN_CONDITION = "/api/parse-loan-condition";
export const API_GENERATE_SEQUENCE_TEXT = "/api/generation/generate-sequence-text";
export const API_DESKTOP_SETTINGS = "/api/desktop/settings";
export const API_GENERATE_IMPORT_MAPPING = "/api/import/generate-mapping";
export const SETTINGS_OPERATIONS = ["ingestTestLead", "encryptConnectionSecret", "testEllieMae"] as const;

export interface WebEndpoint {
  method: "GET" | "POST";
  path: `/api/${string}`;
  /** The right that a member needs in the active organisation. */
  right: Right;
  /** The only query parameters that an address may carry; without it, none. */
  query?: z.ZodMiniType<object>;
  /** The JSON of a POST. */
  body?: z.ZodMiniType<object>;
  /**
   * For endpoints whose body decides what is done: the desktop program checks it before it lends the session, and
   * refuses with this sentence.
   */
  refusal?: string;
  /** Only the desktop program itself may ask; pages can't. */
  isHidden?: true;
}

const flag = z.optional(z.literal("true"));

/**
 * What the desktop program asks of the web service with a member's session. The program lets pages reach these
 * addresses and no others; the service has a file for each in `server/web/endpoints`.
 */
export const webEndpoints = {
  parseLoanCondition: {
    method: "GET",
    path: API_PARSE_LOAN_CONDITION,
    right: "staff",
    query: z.strictObject({ text: z.string().check(z.minLength(1), z.maxLength(LONGEST.conditionText)) }),
  },
  generateSequenceText: {
    method: "POST",
    path: API_GENERATE_SEQUENCE_TEXT,
    right: "staff",
    body: z.extend(sequenceTextInputSchema, { orgId: z.string() }),
  },
  generateImportMapping: {
    method: "POST",
    path: API_GENERATE_IMPORT_MAPPING,
    right: "manage",
    body: z.object({
      columnNames: z.array(z.string()),
      firstFiveRecords: z.array(z.record(z.string(), z.string())).check(z.maxLength(5)),
    }),
  },
  readSettings: { method: "GET", path: API_DESKTOP_SETTINGS, right: "manage", refusal: "Invalid settings request." },
  runSettingsOperation: {
    method: "POST",
    path: API_DESKTOP_SETTINGS,
    right: "manage",
    body: z.strictObject({ operation: z.enum(SETTINGS_OPERATIONS), args: z.array(z.unknown()) }),
    refusal: "Invalid settings request.",
  },
  /** Which functions the company's server runs. */
  release: { method: "GET", path: "/api/release", right: "staff" },
  voiceToken: {
    method: "POST",
    path: "/api/voice/token",
    right: "staff",
    query: z.strictObject({ preflight: flag, refresh: flag }),
    isHidden: true,
  },
} as const satisfies Record<string, WebEndpoint>;

export type EndpointName = keyof typeof webEndpoints;

type Read<Entry, Part extends string> = Entry extends { [Key in Part]: z.ZodMiniType<infer Words> } ? Words : unknown;

/** The checked words of a request, from its address and its body. */
export type EndpointInput<Name extends EndpointName> = Read<(typeof webEndpoints)[Name], "query"> &
  Read<(typeof webEndpoints)[Name], "body">;
