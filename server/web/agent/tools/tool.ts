import type { ModelTool } from "@velto/ai/model";
import { type PlainSchema, plainSchema } from "@velto/ai/plain-schema";
import { isCalendarDate } from "@velto/utils/calendar-date";
import type { ConvexHttpClient } from "convex/browser";
import { type FunctionArgs, type FunctionReference, getFunctionName, makeFunctionReference } from "convex/server";
import * as z from "zod/mini";

/** What a tool may use: the backend, with the member's own rights. */
export interface ToolContext {
  backend: ConvexHttpClient;
  signal: AbortSignal;
  /** Where the member is. */
  timeZone?: string | undefined;
}

interface Write {
  name: string;
  args: Record<string, unknown>;
  /** Names the change, where there are several: each is stored by itself, and a later one may be refused. */
  told?: string;
}

/** A change, worked out to the last argument before the member is asked. */
export interface Plan {
  /** The question to the member, which names all that the change does. */
  prompt: string;
  writes: Write[];
  /** What the model hears when it is done. */
  result: Record<string, unknown>;
}

export interface Question {
  prompt: string;
  options: string[];
}

/** What a call comes to: an answer at once, or something for the member to decide. */
export type Outcome = { result: object } | { plan: Plan } | { question: Question };

export interface Tool {
  model: ModelTool;
  begin(input: unknown, context: ToolContext): Promise<Outcome>;
}

/** A sentence for the model, which goes on with it. */
export class ToolError extends Error {}

interface Definition<Shape extends z.core.$ZodShape> {
  name: string;
  description: string;
  input: Shape;
  begin: (input: z.infer<z.ZodMiniObject<Shape>>, context: ToolContext) => Promise<Outcome> | Outcome;
}

export function tool<Shape extends z.core.$ZodShape>({ name, description, input, begin }: Definition<Shape>): Tool {
  // An unknown filter that was ignored would count all loans. Some models send an argument to a tool that takes none.
  const schema = Object.keys(input).length > 0 ? z.strictObject(input) : z.object(input);
  const parameters = plainSchema(schema);
  return {
    model: { name, description, parameters },
    begin: async (given, context) => {
      const read = schema.safeParse(asAsked(withoutEmpty(given, parameters.required), parameters.properties));
      if (!read.success) throw new ToolError(`Wrong arguments: ${z.prettifyError(read.error)}`);
      return begin(read.data, context);
    },
  };
}

/** A day that may be left out. */
export const date = (words: string) =>
  z.optional(z.string().check(z.refine(isCalendarDate, "Write dates as YYYY-MM-DD."), z.describe(words)));

/** Some models fill in every argument, and leave those empty that they have no value for. */
const withoutEmpty = (given: unknown, required: string[]): unknown =>
  typeof given === "object" && given !== null
    ? Object.fromEntries(
        Object.entries(given).filter(
          ([name, value]) => required.includes(name) || (value !== null && value !== undefined && value !== ""),
        ),
      )
    : given;

/** Some models write numbers as texts, and choices as they are shown: "14" for 14, "Lead" for "lead". */
function asAsked(given: unknown, properties: PlainSchema["properties"]): unknown {
  if (typeof given !== "object" || given === null) return given;
  const read = (name: string, value: unknown) => {
    const { type, enum: choices }: { type?: string; enum?: unknown[] } = properties[name] ?? {};
    if (typeof value !== "string") return value;
    if (type === "number" || type === "integer") return /^\s*-?\d+(?:\.\d+)?\s*$/.test(value) ? Number(value) : value;
    const plain = (text: unknown) =>
      String(text)
        .toLowerCase()
        .replaceAll(/[^a-z\d]/g, "");
    return choices?.find((choice) => plain(choice) === plain(value)) ?? value;
  };
  return Object.fromEntries(Object.entries(given).map(([name, value]) => [name, read(name, value)]));
}

type Mutation = FunctionReference<"mutation">;

export const write = <Function extends Mutation>(reference: Function, args: FunctionArgs<Function>): Write => ({
  name: getFunctionName(reference),
  args: args as Record<string, unknown>,
});

export async function carryOut({ name, args }: Write, backend: ConvexHttpClient): Promise<void> {
  await backend.mutation(makeFunctionReference<"mutation">(name), args);
}
