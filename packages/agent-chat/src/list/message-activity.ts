/*
 * Turns message parts into sections, counts and short texts without touching the interface.
 * `buildAssistantMessageSections` groups the parts between texts, and the group functions then ask
 * `resolveToolAction` for the wording of each call. The status text goes the same way but looks
 * only at the last section. The two formatters at the end word durations and dates.
 */
import { CircleInfo16 } from "@velto/ui/components/icons/16px/circle-info";
import { format, intervalToDuration, isSameWeek, isToday, isYesterday } from "date-fns";
import { type AgentChatMessage, type AgentChatPart, type AgentToolPart, isTextPart, isToolPart } from "../messages";
import {
  type ActivityIcon,
  type AgentChatCapabilities,
  DEFAULT_AGENT_CHAT_CAPABILITIES,
  type ToolActionDefinition,
} from "./capabilities";
import { resolveToolName } from "./tool-format";

export const THINKING_INDICATOR_TEXT = "Thinking";
/**
 * Failed and denied calls are settled too. A state missing from this set counts as active and
 * keeps its group running.
 */
export const COMPLETED_TOOL_STATES: ReadonlySet<string> = new Set([
  "output-available",
  "output-denied",
  "output-error",
]);
/**
 * Matches a bold phrase at the very start, on one line and without asterisks inside. "**Checking
 * rates** for him" yields "Checking rates".
 */
const REASONING_DESCRIPTOR_PATTERN = /^\s*\*\*([^*\r\n]+)\*\*/;

export interface PlacedPart {
  /**
   * The index refers to the message's full part list, so keys built from it don't shift when parts
   * are grouped.
   */
  part: AgentChatPart;
  partIndex: number;
}

export type AssistantMessageSection =
  | { kind: "text"; part: AgentChatPart & { type: "text" }; partIndex: number }
  | { kind: "activity"; firstPartIndex: number; parts: PlacedPart[] };

/**
 * A group can also hold parts that are neither text nor tool calls; they are dropped here.
 */
const toolsIn = (parts: readonly PlacedPart[]): AgentToolPart[] => parts.map(({ part }) => part).filter(isToolPart);

export const getToolActionPhase = ({ state }: AgentToolPart): "active" | "completed" =>
  COMPLETED_TOOL_STATES.has(state) ? "completed" : "active";

/**
 * The host's answer for the particular call wins, then the table by name, then the fallback, which
 * isn't asked for a name in the table. Undefined means that the call has no wording, and callers
 * leave it out.
 */
export function resolveToolAction(
  part: AgentToolPart,
  { toolActions, fallbackToolAction, resolveToolActivity }: AgentChatCapabilities,
): { definition: ToolActionDefinition; key: string } | undefined {
  const name = resolveToolName(part);
  const known = toolActions?.get(name);
  const activity = resolveToolActivity?.(part);
  if (activity) {
    const { key, activeText, completedText, icon = known?.icon ?? CircleInfo16 } = activity;
    // The text already describes one call, so it serves as its own plural. Calls that share a key
    // show the text of the first.
    const both = (text: string) => ({ singular: text, plural: text });
    return { key, definition: { active: both(activeText), completed: both(completedText), icon } };
  }
  const definition = known ?? fallbackToolAction?.(name);
  return definition && { definition, key: name };
}

export interface ActivityGroupState {
  isStreaming: boolean;
  latestActivityText: string | undefined;
}

export function getActivityGroupState(
  parts: readonly PlacedPart[],
  capabilities: AgentChatCapabilities,
): ActivityGroupState {
  const running = toolsIn(parts).filter((part) => getToolActionPhase(part) === "active");
  const texts = running.map((part) => resolveToolAction(part, capabilities)?.definition.active.singular);
  // Calls without wording still count as running, but the text comes from the newest one that has
  // some: "Reading a loan", then undefined, gives "Reading a loan".
  return { isStreaming: running.length > 0, latestActivityText: texts.findLast((text) => text !== undefined) };
}

export interface ActivityItem {
  key: string;
  text: string;
  icon: ActivityIcon | undefined;
}

export function summarizeToolActivity(
  parts: readonly PlacedPart[],
  capabilities: AgentChatCapabilities,
): { icon: ActivityIcon; items: ActivityItem[] } {
  // A Map keeps the order of first insertion, so items appear in the order in which their actions
  // first occurred.
  const groups = new Map<string, { definition: ToolActionDefinition; phase: "active" | "completed"; count: number }>();
  for (const part of toolsIn(parts)) {
    const action = resolveToolAction(part, capabilities);
    if (!action) continue;
    const phase = getToolActionPhase(part);
    // The phase is part of the key, so one finished and one running `get_loan` give two items
    // instead of a plural in the wrong tense.
    const key = `${action.key}:${phase}`;
    const { count = 0, definition = action.definition } = groups.get(key) ?? {};
    groups.set(key, { definition, phase, count: count + 1 });
  }
  const items = [...groups].map(([key, { definition, phase, count }]) => ({
    key,
    text: count === 1 ? definition[phase].singular : definition[phase].plural,
    icon: phase === "completed" ? definition.icon : undefined,
  }));
  // The first group supplies the icon even while it is active, although its own item carries none.
  return { icon: groups.values().next().value?.definition.icon ?? CircleInfo16, items };
}

/** Texts, and what happened between them. The final text stands elsewhere; -1 leaves none out. */
export function buildAssistantMessageSections(
  parts: readonly AgentChatPart[],
  finalTextPartIndex: number,
): AssistantMessageSection[] {
  const sections: AssistantMessageSection[] = [];
  let open: PlacedPart[] = [];
  const close = () => {
    // An empty group adds no section, so two adjacent texts have nothing between them.
    if (open[0]) sections.push({ kind: "activity", firstPartIndex: open[0].partIndex, parts: open });
    // Takes a new array, since the section just pushed holds the old one.
    open = [];
  };
  for (const [partIndex, part] of parts.entries()) {
    if (isTextPart(part)) {
      close();
      // The final text isn't added, yet it has ended the group before it. Step markers and
      // reasoning do neither, so calls on both sides of them stay together.
      if (partIndex !== finalTextPartIndex) sections.push({ kind: "text", part, partIndex });
    } else if (part.type !== "step-start" && part.type !== "reasoning") open.push({ part, partIndex });
  }
  close();
  return sections;
}

export function getThinkingIndicatorText(
  parts: readonly AgentChatPart[],
  capabilities: AgentChatCapabilities = DEFAULT_AGENT_CHAT_CAPABILITIES,
): string {
  const last = parts.at(-1);
  const section = last && isToolPart(last) ? buildAssistantMessageSections(parts, -1).at(-1) : undefined;
  if (section?.kind !== "activity") return THINKING_INDICATOR_TEXT;
  return getActivityGroupState(section.parts, capabilities).latestActivityText ?? THINKING_INDICATOR_TEXT;
}

/** The lead-in of what the model thinks right now. */
export function getStreamingReasoningIndicator(message: AgentChatMessage | undefined): { text: string } | undefined {
  // The newest streaming thought with visible text decides, even if it has no lead-in and an older
  // one does.
  const thought = message?.parts.findLast(
    (part) => part.type === "reasoning" && "text" in part && part.state === "streaming" && part.text.trim() !== "",
  );
  const text = thought && "text" in thought && REASONING_DESCRIPTOR_PATTERN.exec(thought.text.trim())?.[1]?.trim();
  return text ? { text } : undefined;
}

export function formatDuration({ startedAt, completedAt }: { startedAt: number; completedAt: number }): string {
  // The defaults cover units that date-fns leaves out of its result.
  const { hours = 0, minutes = 0, seconds = 0 } = intervalToDuration({ start: startedAt, end: completedAt });
  // Seconds stay even at zero, so the text is never empty.
  return [hours > 0 && `${hours}h`, minutes > 0 && `${minutes}m`, `${seconds}s`].filter(Boolean).join(" ");
}

export function formatConversationDate(date: Date): string {
  const time = format(date, "h:mmaaa");
  if (isToday(date)) return time;
  // Has to come before the week check, because yesterday is often in the same week and would show
  // as a weekday.
  if (isYesterday(date)) return `Yesterday ${time}`;
  const day = isSameWeek(date, new Date(), { weekStartsOn: 0 }) ? "EEEE" : "M/d";
  return `${format(date, day)} ${time}`.toLowerCase();
}
