import { createContext, type KeyboardEvent, useContext } from "react";

/** "mod" is the platform's first modifier: Command or Control. */
export type SendKey = "enter" | "mod+enter";

/** How the member sends what is written in a composer; the other key makes a new line there. */
export const SendKeyContext = createContext<SendKey>("enter");

type Pressed = Pick<KeyboardEvent, "key" | "shiftKey" | "metaKey" | "ctrlKey">;

/**
 * What a key does in a field for messages: "send", or "break" where browsers make no new line by themselves. Text editors
 * do, and need to know of "send" alone. `always` is for what nobody writes in one line.
 */
export function useSendKey(always?: SendKey): (event: Pressed) => "send" | "break" | undefined {
  const chosen = useContext(SendKeyContext);
  const sendKey = always ?? chosen;
  return ({ key, shiftKey, metaKey, ctrlKey }) => {
    if (key !== "Enter" || shiftKey) return undefined;
    const isModified = metaKey || ctrlKey;
    if (isModified === (sendKey === "mod+enter")) return "send";
    return isModified ? "break" : undefined;
  };
}

/** Puts a new line where the caret of a text area is, as something typed. */
export const breakLine = (): boolean => document.execCommand("insertLineBreak");

const SUBMIT = "button[type=submit], input[type=submit]";

/** For a text area in a form: the member's key sends, unless the form's button may not either. */
export function useSendingKeys(always?: SendKey): (event: KeyboardEvent<HTMLTextAreaElement>) => void {
  const sendKey = useSendKey(always);
  return (event) => {
    const effect = event.nativeEvent.isComposing ? undefined : sendKey(event);
    if (!effect) return;
    event.preventDefault();
    if (effect === "break") return void breakLine();
    const { form } = event.currentTarget;
    if (!form?.querySelector<HTMLButtonElement>(SUBMIT)?.disabled) form?.requestSubmit();
  };
}
