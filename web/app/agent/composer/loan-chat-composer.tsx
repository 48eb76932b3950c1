import { AgentChatComposer, type AgentChatComposerProps } from "@velto/agent-chat/components/agent-chat-composer";
import { dynamic } from "@/lib/navigation/dynamic";

const LoanChatInput = dynamic(async () => (await import("./loan-chat-input")).LoanChatInput, { isSoon: true });

/** The composer while its chat loads: one can write already, with loans after "@". */
export function LoanChatComposer(props: Omit<AgentChatComposerProps, "input">) {
  const { value, onChange, disabled = false, autoFocus = true, placeholder = "Ask ryn anything…" } = props;
  return (
    <AgentChatComposer
      {...props}
      input={
        <>
          <input type="hidden" name="message" value={value} />
          {/* The editor comes a moment later; its place is there. */}
          <div className="min-h-16 w-full">
            <LoanChatInput {...{ value, onChange, disabled, autoFocus, placeholder }} />
          </div>
        </>
      }
    />
  );
}
