import { findParentNode } from "@tiptap/core";
import { Details } from "@tiptap/extension-details";
import { Fragment, Slice } from "@tiptap/pm/model";
import { TextSelection } from "@tiptap/pm/state";
import { ReplaceAroundStep } from "@tiptap/pm/transform";

/**
 * A section with a headline that folds. Wrapping and unwrapping leave the paragraphs themselves in place, where the
 * package puts copies: what a colleague types into them at the same moment stays.
 */
export const CollapsibleSection = Details.extend({
  addCommands() {
    return {
      setDetails:
        () =>
        ({ state, tr, dispatch }) => {
          const { $from, $to } = state.selection;
          const range = $from.blockRange($to);
          const { detailsSummary, detailsContent } = state.schema.nodes;
          if (!range || !detailsSummary || !detailsContent) return false;
          const { parent, startIndex, endIndex, start, end } = range;
          const content = Fragment.from(parent.content.content.slice(startIndex, endIndex));
          if (!parent.canReplaceWith(startIndex, endIndex, this.type)) return false;
          if (!detailsContent.contentMatch.matchFragment(content)?.validEnd) return false;
          if (dispatch) {
            const open = this.options.persist ? { open: true } : null;
            const section = this.type.create(open, [detailsSummary.create(), detailsContent.create()]);
            // Inside the section, past its headline, inside its content.
            const place = 1 + section.child(0).nodeSize + 1;
            tr.step(new ReplaceAroundStep(start, end, start, end, new Slice(Fragment.from(section), 0, 0), place));
            tr.setSelection(TextSelection.create(tr.doc, start + 2));
          }
          return true;
        },
      unsetDetails:
        () =>
        ({ state, tr, dispatch }) => {
          const section = findParentNode(({ type }) => type === this.type)(state.selection);
          if (!section) return false;
          const { pos, node } = section;
          const [headline, body] = node.children;
          const paragraph = state.doc.resolve(pos).parent.type.contentMatch.defaultType;
          if (!headline || !body || !paragraph) return false;
          if (dispatch) {
            const end = pos + node.nodeSize;
            const from = pos + 1 + headline.nodeSize + 1;
            const first = paragraph.create(null, headline.content);
            const slice = new Slice(Fragment.from(first), 0, 0);
            tr.step(new ReplaceAroundStep(pos, end, from, from + body.content.size, slice, first.nodeSize));
            tr.setSelection(TextSelection.create(tr.doc, pos + 1));
          }
          return true;
        },
    };
  },
});
