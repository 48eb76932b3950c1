// A passage that is written when the message goes out, as it stands in a text.

export const generationIdPattern = /^[A-Za-z0-9_-]{1,128}$/;

export const isGenerationId = (value: unknown): value is string =>
  typeof value === "string" && generationIdPattern.test(value);

export const formatGenerationToken = (id: unknown): string =>
  isGenerationId(id) ? `{{generation:${id}}}` : "{{generation}}";
