/*
 * Draws the agent's plan as a list, taken from one assistant message. The latest tool call whose
 * resolved name matches `toolName` supplies the entries, read from its output or input, and each
 * entry gets a mark for its status.
 */
import { Checkmark } from "@velto/ui/components/icons/16px/checkmark";
import { Spinner } from "@velto/ui/components/spinner";
import { type AgentChatMessage, isToolPart } from "../messages";
import { resolveToolName } from "./tool-format";

interface TodosProps {
  isDone: boolean;
  mostRecentAssistantMessage: AgentChatMessage | undefined;
  toolName: string;
}

interface Todo {
  content: string;
  status: string;
}

function todosIn(value: unknown): Todo[] {
  const { todos } = (typeof value === "object" && value !== null ? value : {}) as { todos?: unknown };
  return Array.isArray(todos) ? (todos as Todo[]) : [];
}

/** The agent's plan for what it is at. */
export function Todos({ isDone, mostRecentAssistantMessage: message, toolName }: TodosProps) {
  // The last matching call counts, so a plan rewritten later in the message replaces the earlier
  // one.
  const plan = message?.parts.filter(isToolPart).findLast((part) => resolveToolName(part) === toolName);
  // Until the call has an output, its input already shows the plan.
  const value = plan?.output ?? plan?.input;
  if (isDone || value === undefined || value === null) return null;
  return (
    <ul
      aria-label="Plan"
      className="mx-auto grid w-full max-w-[80ch] gap-1.5 rounded-2xl border bg-card p-3 text-sm transition-[opacity,translate] duration-300 starting:translate-y-2 starting:opacity-0"
    >
      {todosIn(value).map(({ content, status }) => (
        <li key={content} className="flex min-w-0 items-center gap-2">
          <TodoMark status={status} />
          <span className="truncate">{content}</span>
        </li>
      ))}
    </ul>
  );
}

function TodoMark({ status }: { status: string }) {
  if (status === "completed") return <Checkmark className="size-4 shrink-0 text-success" />;
  if (status === "in_progress") return <Spinner aria-hidden="true" />;
  // A status other than the two above gets a plain dot.
  return (
    <span className="grid size-4 shrink-0 place-items-center">
      <span className="size-1.5 rounded-full bg-muted-foreground/50" />
    </span>
  );
}
