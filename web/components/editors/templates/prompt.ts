import type { Extensions, JSONContent } from "@tiptap/core";
import { getEditorKit } from "@velto/editor/editor-kit";
import { TemplatePopover } from "./template-popover";
import { TemplateTag } from "./template-tag";

export const emptyPrompt: JSONContent = { type: "doc", content: [{ type: "paragraph" }] };

/** Formats that a passage's instructions can hold. */
export const promptExtensions: Extensions = [...getEditorKit({ enableEmoticons: false }), TemplateTag, TemplatePopover];

function textOf({ type, text = "", attrs, content = [] }: JSONContent): string {
  if (type === "text") return text;
  if (type === "templateTag") return String(attrs?.label ?? attrs?.id ?? "");
  const isBlock =
    content.some((child) => child.type === "text" || child.type === "templateTag") || type === "hardBreak";
  return content.map(textOf).join("") + (isBlock ? " " : "");
}

/** The instructions on one line, for the badge of their passage. */
export const getPromptLabel = (prompt: JSONContent = emptyPrompt): string =>
  textOf(prompt).replaceAll(/\s+/g, " ").trim() || "Generation";
