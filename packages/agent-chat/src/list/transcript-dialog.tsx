/*
 * Offers a button that opens a dialog with the raw messages and events of a chat. The two arrays
 * pass unchanged from the dialog to its content, which puts them on separate tabs as indented JSON
 * with a copy button.
 */
import { Button } from "@velto/ui/components/button";
import { CodeBlock, CodeBlockActions, CodeBlockCopyButton, CodeBlockHeader } from "@velto/ui/components/code-block";
import { Dialog, DialogBody, DialogHeader, DialogPopup, DialogTitle, DialogTrigger } from "@velto/ui/components/dialog";
import { Tabs, TabsList, TabsPanel, TabsTab } from "@velto/ui/components/tabs";
import { CodeIcon } from "lucide-react";
import { memo } from "react";
import type { AgentChatEvent } from "../events";
import type { AgentChatMessage } from "../messages";

interface TranscriptDialogProps {
  events: readonly AgentChatEvent[];
  messages: readonly AgentChatMessage[];
}

/** The conversation as the program keeps it. */
export function TranscriptDialog(props: TranscriptDialogProps) {
  return (
    <Dialog>
      <DialogTrigger
        render={
          <Button variant="ghost" size="icon-sm" aria-label="Transcript" className="absolute right-4 bottom-2 z-10" />
        }
      >
        <CodeIcon />
      </DialogTrigger>
      <DialogPopup size="4xl">
        <DialogHeader>
          <DialogTitle>Transcript</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <TranscriptDialogContent {...props} />
        </DialogBody>
      </DialogPopup>
    </Dialog>
  );
}

/**
 * `memo` skips this work while both arrays are the same objects, which matters because a render
 * turns a whole list into text. Callers must therefore pass a new array when something changes; an
 * entry altered in place wouldn't show.
 */
export const TranscriptDialogContent = memo(function TranscriptDialogContent({
  events,
  messages,
}: TranscriptDialogProps) {
  return (
    <Tabs defaultValue="messages">
      <TabsList>
        <TabsTab value="messages">Messages</TabsTab>
        <TabsTab value="events">Events</TabsTab>
      </TabsList>
      <TabsPanel value="messages" className="pt-3">
        <Json title="Transcript" value={messages} />
      </TabsPanel>
      <TabsPanel value="events" className="pt-3">
        <Json title="Events" value={events} />
      </TabsPanel>
    </Tabs>
  );
});

/**
 * `value` has to be something JSON can hold. Properties under symbol keys don't appear in the
 * text, and a cycle would throw.
 */
const Json = ({ title, value }: { title: string; value: unknown }) => (
  <CodeBlock code={JSON.stringify(value, null, 2)} language="json">
    <CodeBlockHeader>
      <span>{title}</span>
      <CodeBlockActions>
        <CodeBlockCopyButton size="icon-xs" aria-label={`Copy ${title.toLowerCase()}`} />
      </CodeBlockActions>
    </CodeBlockHeader>
  </CodeBlock>
);
