import { Mention as BaseMention } from "@tiptap/extension-mention";

/** A person or record named in the text, with its picture. Editors and read-only views share this one. */
export const Mention = BaseMention.extend({
  addAttributes() {
    return {
      ...this.parent?.(),
      imageUrl: {
        default: null,
        parseHTML: (element) => element.getAttribute("data-image-url"),
        renderHTML: ({ imageUrl }) => (typeof imageUrl === "string" ? { "data-image-url": imageUrl } : {}),
      },
    };
  },
  parseHTML() {
    // Parsed before the link as which a mention may be written.
    return [{ tag: `[data-type="${this.name}"]`, priority: 60 }];
  },
});
