import { type Extensions, getSchema, type JSONContent } from "@tiptap/core";
import { getEditorKit } from "@velto/editor/editor-kit";
import { PlainText, plainTextContent } from "@velto/editor/plain-text";
import { type Channel, parseMessage } from "@velto/sequences/message";
import { Generation } from "@/components/editors/templates/generation";
import { TemplatePopover } from "@/components/editors/templates/template-popover";
import { TemplateTag } from "@/components/editors/templates/template-tag";

const badges = [TemplateTag, Generation, TemplatePopover];

const EXTENSIONS: Record<Channel, Extensions> = {
  sms: [PlainText, ...badges],
  // In letters an emoji is an ordinary character.
  email: [...getEditorKit({ enableEmoticons: false }).filter(({ name }) => name !== "emoji"), ...badges],
};

export const getSequenceMessageExtensions = (type: Channel): Extensions => EXTENSIONS[type];

const schemas = new Map<Channel, ReturnType<typeof getSchema>>();

function schemaOf(type: Channel) {
  const schema = schemas.get(type) ?? getSchema(EXTENSIONS[type]);
  schemas.set(type, schema);
  return schema;
}

const wordsOf = ({ text = "", content = [] }: JSONContent): string => text + content.map(wordsOf).join(" ");

let latest: { body: string; type: Channel; content: JSONContent } | undefined;

/** The document of a stored message, parsed once for editor and preview. */
export function readMessage(body: string, type: Channel): JSONContent {
  if (latest?.body !== body || latest.type !== type) latest = { body, type, content: read(body, type) };
  return latest.content;
}

/** A document that the present editor can't show becomes plain text. */
function read(body: string, type: Channel): JSONContent {
  const content = parseMessage(body) as JSONContent;
  try {
    schemaOf(type).nodeFromJSON(content).check();
    return content;
  } catch {
    return plainTextContent(wordsOf(content).trim());
  }
}
