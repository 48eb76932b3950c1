import { Extension } from "@tiptap/core";
import { Plugin } from "@tiptap/pm/state";

/** A plain click sets the caret in a link; with Command or Control held, it opens the link. */
export const LinkOpening = Extension.create<{ open: (href: string) => void }>({
  name: "linkOpening",
  addOptions: () => ({ open: () => {} }),
  addProseMirrorPlugins() {
    const { open } = this.options;
    return [
      new Plugin({
        props: {
          handleClick(view, _pos, event) {
            if (!event.metaKey && !event.ctrlKey) return false;
            const element = event.target instanceof Element ? event.target.closest("a[href]") : null;
            if (!element || !view.dom.contains(element)) return false;
            // Mentions are links, too, and open their own addresses.
            const text = view.state.doc.nodeAt(view.posAtDOM(element, 0));
            // The page draws an address that the editor refuses as an empty one.
            const href = element.getAttribute("href");
            if (!href || !text?.marks.some(({ type }) => type.name === "link")) return false;
            open(href);
            return true;
          },
        },
      }),
    ];
  },
});
