import { Attachment, AttachmentContent, AttachmentTitle } from "@velto/ui/components/attachment";
import { Button } from "@velto/ui/components/button";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { Paperclip16 } from "@velto/ui/components/icons/16px/paperclip";
import {
  PromptInput,
  PromptInputFooter,
  PromptInputHeader,
  type PromptStatus,
  PromptInputSubmit,
  PromptInputTextarea,
} from "@velto/ui/components/prompt-input/prompt-input";
import { TokenField } from "@velto/ui/components/token-field/token-field";
import { usePromptInputAttachments } from "@velto/ui/prompt-input/context";
import { useState } from "react";
import type { GallerySection } from "../section";

const SKILLS = [
  { name: "rate-watch", description: "Tells when a rate falls" },
  { name: "recap", description: "Sums up the loan" },
];

function Files() {
  const { files, remove } = usePromptInputAttachments();
  if (files.length === 0) return null;
  return (
    <PromptInputHeader>
      {files.map(({ id, filename }) => (
        <Attachment key={id} size="xs">
          <AttachmentContent>
            <AttachmentTitle>{filename}</AttachmentTitle>
          </AttachmentContent>
          <Button variant="ghost" size="icon-xs" aria-label={`Remove ${filename}`} onClick={() => remove(id)}>
            <Cross />
          </Button>
        </Attachment>
      ))}
    </PromptInputHeader>
  );
}

function AttachButton() {
  const { openFileDialog } = usePromptInputAttachments();
  return (
    <Button variant="ghost" size="icon-xs" aria-label="Attach files" onClick={openFileDialog}>
      <Paperclip16 />
    </Button>
  );
}

function Skilled() {
  const { openFileDialog } = usePromptInputAttachments();
  const actions = [{ id: "files", label: "Files and folders", icon: <Paperclip16 />, onSelect: openFileDialog }];
  return (
    <TokenField
      aria-label="Message with skills"
      placeholder="@ for files, / for skills"
      defaultValue="Please /rate-watch this loan and /recap it."
      actions={actions}
      skills={SKILLS}
    />
  );
}

function Prompts() {
  const [status, setStatus] = useState<PromptStatus>("ready");
  const answer = async () => {
    setStatus("submitted");
    await new Promise((later) => setTimeout(later, 1000));
    setStatus("ready");
  };
  return (
    <div className="grid max-w-xl gap-8 pt-24">
      <PromptInput onSubmit={answer} multiple maxFiles={3} globalDrop>
        <Files />
        <Skilled />
        <PromptInputFooter>
          <AttachButton />
          <PromptInputSubmit status={status} />
        </PromptInputFooter>
      </PromptInput>
      {(["ready", "submitted", "streaming", "error"] as const).map((state) => (
        <PromptInput key={state} onSubmit={() => {}}>
          <PromptInputTextarea aria-label={state} />
          <PromptInputFooter>
            <AttachButton />
            <PromptInputSubmit status={state} />
          </PromptInputFooter>
        </PromptInput>
      ))}
    </div>
  );
}

export const section: GallerySection = { title: "Prompt Input", group: "Conversation", Component: Prompts };
