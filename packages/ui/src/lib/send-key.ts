import { createContext, type KeyboardEvent, useContext } from "react";

/** "mod" is the platform's first modifier: Command or Control. */
export type SendKey = "enter" | "mod+enter";

/** How the member sends what is written in a composer; the other key makes a new line there. */
export const SendKeyContext = createContext<SendKey>("enter");

type Pressed = Pick<KeyboardEvent, "key" | "shiftKey" | "metaKey" | "ctrlKey">;

/**
 * What a key does in a field for messages: "send", or "break" where browsers make no new line by themselves. Text editors
 * do, and need to know of "send" alone.
 */
export function useSendKey(): (event: Pressed) => "send" | "break" | undefined {
  const sendKey = useContext(SendKeyContext);
  return ({ key, shiftKey, metaKey, ctrlKey }) => {
    if (key !== "Enter" || shiftKey) return undefined;
    const isModified = metaKey || ctrlKey;
    if (isModified === (sendKey === "mod+enter")) return "send";
    return isModified ? "break" : undefined;
  };
}

/** Puts a new line where the caret of a text area is, as something typed. */
export const breakLine = (): boolean => document.execCommand("insertLineBreak");
