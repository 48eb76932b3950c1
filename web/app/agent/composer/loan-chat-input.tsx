import { useTiptap } from "@tiptap/react";
import { Editor } from "@velto/editor/components/editor";
import { SendKeyContext } from "@velto/ui/lib/input/send-key";
import { useContext, useEffect } from "react";
import { chatEditorContent } from "../chat/chat-text";
import { extensions } from "./loan-mention";

interface LoanChatInputProps {
  value: string;
  onChange: (text: string) => void;
  disabled: boolean;
  autoFocus: boolean;
  placeholder: string;
}

const AS_TEXT = { blockSeparator: "\n" };

export function LoanChatInput({ value, onChange, disabled, autoFocus, placeholder }: LoanChatInputProps) {
  const sendKey = useContext(SendKeyContext);
  return (
    <Editor
      // Its keys are set when it is made.
      key={sendKey}
      aria-label="Message Velto"
      content={chatEditorContent(value)}
      editable={!disabled}
      extensions={extensions[sendKey]}
      placeholder={placeholder}
      unstyled
      className="w-full text-sm"
      contentClassName="max-h-48 min-h-16 overflow-y-auto px-3 py-2"
      onUpdate={({ editor }) => onChange(editor.getText(AS_TEXT))}
    >
      <SyncDraft value={value} autoFocus={autoFocus} disabled={disabled} />
    </Editor>
  );
}

/** Keeps the editor equal to a text that changes outside of it. */
export function SyncDraft({
  value,
  autoFocus,
  disabled,
}: Pick<LoanChatInputProps, "value" | "autoFocus" | "disabled">) {
  const { editor } = useTiptap();
  useEffect(() => {
    if (editor.getText(AS_TEXT) !== value) editor.commands.setContent(chatEditorContent(value), { emitUpdate: false });
  }, [editor, value]);
  useEffect(() => {
    editor.setEditable(!disabled, false);
    if (autoFocus && !disabled) editor.commands.focus("end");
  }, [editor, autoFocus, disabled]);
  return null;
}
