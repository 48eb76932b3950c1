import * as z from "zod/mini";

/** A JSON schema in the few words that every model server takes. */
export interface PlainSchema {
  type: "object";
  properties: Record<string, object>;
  required: string[];
  additionalProperties?: false;
}

/** Some servers refuse the whole request for a keyword that they don't support, such as a pattern. */
const WORDS: ReadonlySet<string> = new Set(["type", "properties", "required", "items", "enum", "description"]);

/** The schema of what a model returns. Limits are left out: the caller checks the answer with the schema itself. */
export function plainSchema(schema: z.ZodMiniObject, isForm = false): PlainSchema {
  const { properties = {}, required = [] } = z.toJSONSchema(schema, {
    io: "input",
    override: ({ jsonSchema }) => {
      if (jsonSchema.const !== undefined) jsonSchema.enum = [jsonSchema.const as string];
      for (const word of Object.keys(jsonSchema)) if (!WORDS.has(word)) delete jsonSchema[word];
      // OpenAI requires this for every object in a form.
      if (isForm && jsonSchema.type === "object") jsonSchema.additionalProperties = false;
    },
  });
  return {
    type: "object",
    properties: properties as PlainSchema["properties"],
    required,
    ...(isForm && { additionalProperties: false }),
  };
}
