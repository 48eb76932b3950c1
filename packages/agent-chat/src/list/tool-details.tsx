/*
 * Shows tool calls as foldable rows: a group row for a run of calls, a row for one call, and the
 * details inside. Both rows take their open state from `useOpening` and their status and wording
 * from the formatting helpers, then hand them to `Foldable`, which draws the line and its panel.
 * The details hold the request to answer, the input, and the error or result.
 */
import { Collapsible, CollapsiblePanel, CollapsibleTrigger } from "@velto/ui/components/collapsible-panel";
import { Checkmark } from "@velto/ui/components/icons/16px/checkmark";
import { ChevronRight } from "@velto/ui/components/icons/16px/chevron-right";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { Spinner } from "@velto/ui/components/spinner";
import { cn } from "@velto/ui/lib/parts/cn";
import { type ReactNode, useState } from "react";
import { InputRequestActions, type InputRequestActionsProps } from "../components/input-request-actions";
import type { AgentToolPart } from "../messages";
import type { AgentChatCapabilities } from "./capabilities";
import {
  describeToolAction,
  formatPayload,
  formatToolName,
  getSettledToolStatus,
  getToolGroupStatus,
  getToolStatus,
  hasToolDetails,
  needsInputResponse,
  resolveToolName,
  summarizeToolGroup,
  type ToolStatus,
  toolStatusLabel,
} from "./tool-format";

/**
 * `part` is left out because a group takes several parts and a single row adds its own.
 */
export interface ToolProps extends Omit<InputRequestActionsProps, "part"> {
  capabilities: AgentChatCapabilities;
  /** The run of calls is over. */
  isSettled: boolean;
}

/** Opens by itself when there is something to see or to answer; the member may close it again. */
function useOpening(parts: readonly AgentToolPart[], { shouldOpenTool }: AgentChatCapabilities) {
  // An unanswered input request opens the row even when `shouldOpenTool` is absent or returns
  // false.
  const shouldOpen = parts.some((part) => needsInputResponse(part) || shouldOpenTool?.(part) === true);
  const [state, setState] = useState({ isOpen: shouldOpen, shouldOpen });
  // State is set during render, so React renders again before anything is painted. It happens only
  // when `shouldOpen` flips: false to true opens the row, true to false leaves it as it is. While
  // the value stays the same, a row closed by hand stays closed; without the comparison it would
  // reopen, or render without end.
  if (shouldOpen !== state.shouldOpen) setState({ isOpen: shouldOpen || state.isOpen, shouldOpen });
  const setOpen = (isOpen: boolean) => setState((current) => ({ ...current, isOpen }));
  return { shouldOpen, isOpen: state.isOpen, setOpen };
}

/** A run of tool calls in one line. */
export function ToolGroup({ parts, isSettled, ...props }: ToolProps & { parts: readonly AgentToolPart[] }) {
  const { shouldOpen, isOpen, setOpen } = useOpening(parts, props.capabilities);
  // A row that asks to be open isn't settled, so a call waiting for an answer keeps its running
  // status even after the run is over.
  const status = getSettledToolStatus(getToolGroupStatus(parts), isSettled && !shouldOpen);
  // One call puts its details straight into the panel, which avoids a fold within a fold. From the
  // second call on, each has a row of its own.
  const [first, second] = parts;
  if (!first) return null;
  return (
    <Foldable
      canExpand={parts.some(hasToolDetails)}
      isOpen={isOpen}
      onOpenChange={setOpen}
      status={status}
      title={<span className="truncate">{summarizeToolGroup(parts, status)}</span>}
    >
      {second ? (
        parts.map((part) => <ToolCallItem key={part.toolCallId} part={part} isSettled={isSettled} {...props} />)
      ) : (
        <ToolDetails part={first} {...props} />
      )}
    </Foldable>
  );
}

export function ToolCallItem({ part, isSettled, ...props }: ToolProps & { part: AgentToolPart }) {
  // This open state is separate from the group's: closing one call leaves its neighbours as they
  // were.
  const { shouldOpen, isOpen, setOpen } = useOpening([part], props.capabilities);
  const status = getSettledToolStatus(getToolStatus(part), isSettled && !shouldOpen);
  return (
    <Foldable
      canExpand={hasToolDetails(part)}
      isOpen={isOpen}
      onOpenChange={setOpen}
      status={status}
      title={
        <>
          <ToolNameLabel part={part} />
          <span className="truncate">{describeToolAction(part, status)}</span>
        </>
      }
    >
      <ToolDetails part={part} {...props} />
    </Foldable>
  );
}

interface FoldableProps {
  canExpand: boolean;
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  status: ToolStatus;
  title: ReactNode;
  children: ReactNode;
}

function Foldable({ canExpand, isOpen, onOpenChange, status, title, children }: FoldableProps) {
  // Both conditions count: a row without details stays shut even when `isOpen` is true, and
  // unfolds once details arrive if that is still so.
  return (
    <Collapsible open={canExpand && isOpen} onOpenChange={onOpenChange} disabled={!canExpand}>
      <CollapsibleTrigger className="group/tool flex w-full min-w-0 items-center gap-2 rounded-md py-1 text-left text-sm text-muted-foreground outline-none focus-visible:ring-2 focus-visible:ring-ring">
        <ToolStatusIcon status={status} />
        {title}
        <span className="sr-only">{toolStatusLabel(status)}</span>
        {canExpand && (
          <ChevronRight className="size-4 shrink-0 opacity-0 transition-[opacity,rotate] duration-150 group-hover/tool:opacity-100 group-focus-visible/tool:opacity-100 group-data-panel-open/tool:rotate-90 group-data-panel-open/tool:opacity-100" />
        )}
      </CollapsibleTrigger>
      <CollapsiblePanel>
        <div className="grid gap-2 py-1 pl-6">{children}</div>
      </CollapsiblePanel>
    </Collapsible>
  );
}

export function ToolStatusIcon({ status }: { status: ToolStatus }) {
  switch (status) {
    case "running":
      return <Spinner aria-hidden="true" />;
    case "completed":
      return <Checkmark className="size-4 shrink-0 text-success" />;
    case "denied":
    case "error":
      return <Cross className="size-4 shrink-0 text-destructive-foreground" />;
    default:
      // Adding a status to `ToolStatus` without a case here fails type checking.
      return status satisfies never;
  }
}

export const ToolNameLabel = ({ part }: { part: AgentToolPart }) => (
  <span className="shrink-0 rounded-md bg-muted px-1.5 font-mono text-xs">{formatToolName(resolveToolName(part))}</span>
);

interface ToolDetailsProps extends InputRequestActionsProps {
  capabilities: AgentChatCapabilities;
}

export function ToolDetails({ capabilities, ...request }: ToolDetailsProps) {
  // `part` stays inside `request`, since `InputRequestActions` needs it together with the other
  // props.
  const { part } = request;
  // A custom rendering replaces only the error or result; the request and the input are shown
  // either way. Null or undefined means there is none, and the default blocks are used.
  const own = capabilities.renderToolResult?.(part);
  return (
    <>
      <InputRequestActions {...request} />
      <ToolPayload label="input" value={part.input} />
      {own ?? (
        <>
          {part.state === "output-error" && <ToolPayload label="error" tone="destructive" value={part.errorText} />}
          {part.state === "output-available" && <ToolPayload label="result" value={part.output} />}
        </>
      )}
    </>
  );
}

interface ToolPayloadProps {
  label: string;
  tone?: "default" | "destructive";
  value: unknown;
}

export function ToolPayload({ label, tone = "default", value }: ToolPayloadProps) {
  // Only missing values are skipped. 0 and false are real results and get a block.
  if (value === undefined || value === null) return null;
  return (
    <div className="grid gap-1">
      <span className="text-xs text-muted-foreground">{label}</span>
      <pre
        // Long results are read by scrolling, with the keyboard too.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        tabIndex={0}
        className={cn(
          "max-h-48 overflow-auto rounded-lg bg-muted p-2 font-mono text-xs wrap-anywhere whitespace-pre-wrap outline-none focus-visible:ring-2 focus-visible:ring-ring",
          tone === "destructive" && "bg-destructive/10 text-destructive-foreground",
        )}
      >
        {formatPayload(value)}
      </pre>
    </div>
  );
}
