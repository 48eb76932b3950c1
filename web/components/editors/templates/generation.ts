import { type JSONContent, mergeAttributes, Node } from "@tiptap/core";
import { Plugin, PluginKey } from "@tiptap/pm/state";
import { ReactNodeViewRenderer } from "@tiptap/react";
import { formatGenerationToken } from "@velto/sequences/generation-token";
import { userMentionBadgeVariants } from "../user-mention-colors";
import { assignGenerationIds } from "./assign-generation-ids";
import { GenerationView } from "./generation-view";
import { emptyPrompt } from "./prompt";

function readPrompt(element: HTMLElement): JSONContent {
  try {
    const prompt = JSON.parse(element.getAttribute("data-prompt") ?? "") as JSONContent | null;
    return prompt?.type === "doc" ? prompt : emptyPrompt;
  } catch {
    return emptyPrompt;
  }
}

/** A passage that is generated from instructions when the message is sent. */
export const Generation = Node.create({
  name: "generation",
  group: "inline",
  inline: true,
  atom: true,
  selectable: false,
  addAttributes: () => ({
    id: {
      default: null,
      parseHTML: (element) => element.getAttribute("data-generation-id"),
      renderHTML: ({ id }) => (typeof id === "string" ? { "data-generation-id": id } : {}),
    },
    prompt: {
      default: emptyPrompt,
      parseHTML: readPrompt,
      renderHTML: ({ prompt }) => ({ "data-prompt": JSON.stringify(prompt) }),
    },
    fallback: {
      default: "",
      parseHTML: (element) => element.getAttribute("data-fallback") ?? "",
      renderHTML: ({ fallback }) => ({ "data-fallback": fallback as string }),
    },
  }),
  parseHTML: () => [{ tag: 'span[data-type="generation"]' }],
  renderHTML: ({ node, HTMLAttributes }) => [
    "span",
    mergeAttributes(HTMLAttributes, { "data-type": "generation", class: userMentionBadgeVariants("purple") }),
    formatGenerationToken(node.attrs.id),
  ],
  renderText: ({ node }) => formatGenerationToken(node.attrs.id),
  renderMarkdown: ({ attrs }: JSONContent) => formatGenerationToken(attrs?.id),
  addNodeView: () => ReactNodeViewRenderer(GenerationView),
  onCreate() {
    const repair = assignGenerationIds(this.editor.state);
    if (repair) this.editor.view.dispatch(repair.setMeta("addToHistory", false));
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey("generationIds"),
      appendTransaction: (transactions, previous, state) =>
        transactions.some(({ docChanged }) => docChanged) ? assignGenerationIds(state, previous, transactions) : null,
    }),
  ],
});
