import { ReactRenderer } from "@tiptap/react";
import type { SuggestionKeyDownProps, SuggestionOptions, SuggestionProps } from "@tiptap/suggestion";
import type { ComponentType, Ref } from "react";

/** The editor keeps the focus and passes its keys to the list. */
export interface SuggestionListKeys {
  onKeyDown: (props: Pick<SuggestionKeyDownProps, "event">) => boolean;
}

export type SuggestionListProps<Item, Attributes> = Pick<
  SuggestionProps<Item, Attributes>,
  "items" | "command" | "editor"
> & { ref?: Ref<SuggestionListKeys> };

/** Shows the list beside the letters typed after a trigger character. */
export const renderSuggestions =
  <Item, Attributes>(
    List: ComponentType<SuggestionListProps<Item, Attributes>>,
  ): NonNullable<SuggestionOptions<Item, Attributes>["render"]> =>
  () => {
    let list: ReactRenderer<SuggestionListKeys, SuggestionListProps<Item, Attributes>> | undefined;
    let unmount: (() => void) | undefined;
    const close = () => {
      unmount?.();
      list?.element.remove();
      list?.destroy();
      list = unmount = undefined;
    };
    return {
      onStart(props) {
        const { items, command, editor } = props;
        list = new ReactRenderer(List, { editor, props: { items, command, editor }, className: "z-50" });
        // A panel around the editor closes when the member presses outside of it: there the list is rendered inside the
        // panel.
        editor.view.dom.closest("[data-generation-popup]")?.append(list.element);
        unmount = props.mount(list.element);
      },
      onUpdate: ({ items, command, editor }) => list?.updateProps({ items, command, editor }),
      onExit: close,
      onKeyDown({ event }) {
        if (event.key !== "Escape") return list?.ref?.onKeyDown({ event }) ?? false;
        event.stopPropagation();
        close();
        return true;
      },
    };
  };
