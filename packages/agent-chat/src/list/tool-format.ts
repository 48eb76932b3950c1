/*
 * Turns a tool call into the words and statuses its row shows. Names are resolved first, then
 * normalized to lower-case words, and the wording is chosen by looking for words such as "search"
 * or "write" in them. Payload text is shortened before it is shown. The functions keep no state,
 * so the same part gives the same text.
 */
import { isRecord } from "@velto/utils/is-record";
import { type AgentToolPart, type AgentToolState } from "../messages";

export type ToolStatus = "running" | "completed" | "denied" | "error";

/** The first of these fields that holds words. */
export function readString(source: unknown, keys: readonly string[]): string | undefined {
  if (!isRecord(source)) return undefined;
  // The order of `keys` is the order of preference. Blank strings and values of other types are
  // passed over, so a later key can still answer.
  const found = keys.map((key) => source[key]).find((value) => typeof value === "string" && value.trim() !== "");
  return typeof found === "string" ? found.trim() : undefined;
}

export function truncateInline(text: string, maxLength: number): string {
  // Line breaks and runs of spaces shrink to one space before measuring, so indentation doesn't
  // use up the limit.
  const line = text.replace(/\s+/g, " ").trim();
  return line.length > maxLength ? `${line.slice(0, maxLength - 1)}...` : line;
}

export const truncateText = (text: string, maxLength: number): string =>
  text.length > maxLength ? `${text.slice(0, maxLength)}\n...` : text;

export function shortenPath(path: string): string {
  // Empty segments are dropped: "/a/b/c.ts" has three and becomes ".../b/c.ts", while "/b/c.ts"
  // has two and is returned untouched, with its leading slash.
  const segments = path.split("/").filter(Boolean);
  return segments.length > 2 ? `.../${segments.slice(-2).join("/")}` : path;
}

const LONGEST_PAYLOAD = 4000;

export function formatPayload(value: unknown): string {
  return truncateText(typeof value === "string" ? value : asJson(value), LONGEST_PAYLOAD);
}

function asJson(value: unknown): string {
  try {
    // `JSON.stringify` gives undefined for a function or a symbol, and throws on a cycle or a
    // bigint. Both cases fall back to `String`, so rendering a payload goes on.
    return JSON.stringify(value, null, 2) ?? String(value);
  } catch {
    return String(value);
  }
}

export function resolveToolName({ toolMetadata, toolName }: Pick<AgentToolPart, "toolMetadata" | "toolName">): string {
  // The metadata's name goes before `toolName`, except when it is empty or "unknown".
  const own = toolMetadata?.ryn?.name;
  return own && own !== "unknown" ? own : toolName;
}

/**
 * "Get__loan-list" becomes "get loan list". Three underscores leave two spaces, which
 * `formatToolName` then reduces to one.
 */
export const normalizeToolName = (name: string): string =>
  name
    .replace(/__|[_-]/g, " ")
    .trim()
    .toLowerCase();

export const formatToolName = (name: string): string => normalizeToolName(name).replace(/\s+/g, " ").trim();

/**
 * A leading "mcp." goes, as does a final ".com" with any path after it; "my_notes" becomes "My
 * Notes".
 */
export const formatDisplayName = (value: string): string =>
  value
    .replace(/^mcp\./, "")
    .replace(/\.com(?:\/.*)?$/, "")
    .split(/[\s_-]+/)
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(" ");

/**
 * The comparison is case-sensitive, so callers pass a normalized name.
 */
const isSearchOfConnections = (name: string) => name.includes("connection") && name.includes("search");

export const isConnectionSearchTool = (part: AgentToolPart): boolean =>
  isSearchOfConnections(normalizeToolName(resolveToolName(part)));

/** Which connection is searched, by the call or by the tool's own name. */
export function resolveConnectionName(toolName: string, inputConnection: string | undefined): string | undefined {
  // "*" names no single connection, so the tool's name is tried next.
  if (inputConnection && inputConnection !== "*") return inputConnection;
  // "connection__notes__search" gives the words "notes" and "search", and so "notes".
  // "connection_search" has one word after the first and names nothing.
  const [first, ...words] = normalizeToolName(toolName).split(/\s+/);
  if (first !== "connection" || words.length < 2) return undefined;
  const named = words.filter((word) => !["search", "tool", "tools"].includes(word));
  // Repeated words count once. If only the generic words were there, the empty text becomes
  // undefined.
  return [...new Set(named)].join(" ") || undefined;
}

export function toolCategory(name: string): "searched" | "read" | "wrote" | "ran" {
  const plain = normalizeToolName(name);
  const has = (...words: string[]) => words.some((word) => plain.includes(word));
  // The order decides when a name holds several words: "search_and_read" counts as searched.
  if (has("search", "grep")) return "searched";
  if (has("read", "fetch")) return "read";
  return has("write", "edit") ? "wrote" : "ran";
}

/**
 * Both approval states count as running, because the call has no outcome yet.
 */
const STATUSES: Record<AgentToolState, ToolStatus> = {
  "input-streaming": "running",
  "input-available": "running",
  "approval-requested": "running",
  "approval-responded": "running",
  "output-available": "completed",
  "output-denied": "denied",
  "output-error": "error",
};

/** A newer service may tell of further states. */
export const getToolStatus = ({ state }: Pick<AgentToolPart, "state">): ToolStatus => STATUSES[state] ?? "completed";

/**
 * Only a running status is changed when the run is over; errors and denials stay visible.
 */
export const getSettledToolStatus = (status: ToolStatus, isSettled: boolean): ToolStatus =>
  status === "running" && isSettled ? "completed" : status;

export function getToolGroupStatus(parts: readonly AgentToolPart[]): ToolStatus {
  const statuses = parts.map(getToolStatus);
  // The first status in this order that occurs stands for the group: one completed and one running
  // call give "running", and an added error gives "error". An empty group is completed.
  return (["error", "denied", "running"] as const).find((status) => statuses.includes(status)) ?? "completed";
}

const LABELS: Record<ToolStatus, string> = {
  completed: "Complete",
  denied: "Denied",
  error: "Error",
  running: "Running",
};

export const toolStatusLabel = (status: ToolStatus): string => LABELS[status];

export const needsInputResponse = ({ toolMetadata }: AgentToolPart): boolean =>
  toolMetadata?.ryn?.inputRequest !== undefined && toolMetadata.ryn.inputResponse === undefined;

/**
 * `{}` counts as a payload, since it is printed as text; a blank string doesn't.
 */
const hasPayload = (value: unknown) => value !== undefined && value !== null && formatPayload(value).trim() !== "";

/**
 * Decides whether a row can unfold. The states checked here are those in which `ToolDetails` shows
 * an output or error by default, so the two should change together.
 */
export function hasToolDetails(part: AgentToolPart): boolean {
  if (isConnectionSearchTool(part)) return false;
  return (
    hasPayload(part.input) ||
    (part.state === "output-available" && hasPayload(part.output)) ||
    (part.state === "output-error" && (part.errorText ?? "").trim() !== "") ||
    part.toolMetadata?.ryn?.inputRequest !== undefined
  );
}

const LONGEST_INLINE = 72;

/** One line about a call. */
export function describeToolAction(part: AgentToolPart, status: ToolStatus = getToolStatus(part)): string {
  const name = resolveToolName(part);
  const plain = normalizeToolName(name);
  const has = (...words: string[]) => words.some((word) => plain.includes(word));
  const read = (...keys: string[]) => readString(part.input, keys);
  // An absent text stays undefined, so the `??` chains below can move on to their next choice.
  const cut = (text: string | undefined) => text && truncateInline(text, LONGEST_INLINE);
  const query = read("query", "q", "search", "pattern", "prompt", "text");
  const path = read("path", "filePath", "filename");
  const place = path && shortenPath(path);
  const tool = formatToolName(name);

  // This must come before the general search test, which would also match these names.
  if (isSearchOfConnections(plain)) {
    const connection = resolveConnectionName(name, read("connection", "connectionName", "connector", "source"));
    // A known connection goes before the query. A query of "*" leaves no target, and the line ends
    // in "connections".
    const target = connection ? formatDisplayName(connection) : query === "*" ? undefined : cut(query);
    return `${status === "running" ? "Searching" : "Searched"} ${target ?? "connections"}`;
  }
  if (has("search", "grep")) return `Searched ${cut(query) ?? tool}`;
  if (has("read")) return `Read ${place ?? tool}`;
  if (has("write", "edit")) return `Changed ${place ?? tool}`;
  if (has("fetch")) return `Fetched ${cut(read("url", "href")) ?? tool}`;
  // For other tools the most telling input wins: the command, then the path, then the query, and
  // the tool's name last.
  return cut(read("command", "cmd")) ?? place ?? cut(query) ?? `Used ${tool}`;
}

/**
 * Each entry holds the verb, the singular and the plural; the order of entries is the order of
 * phrases in the summary.
 */
const COUNTED = {
  searched: ["Searched", "thing", "things"],
  read: ["Read", "item", "items"],
  wrote: ["Wrote", "item", "items"],
  ran: ["Ran", "action", "actions"],
} as const;

/** One line about a run of calls. */
export function summarizeToolGroup(parts: readonly AgentToolPart[], status: ToolStatus): string {
  const [only] = parts;
  if (only && parts.length === 1) return describeToolAction(only, status);
  const categories = parts.map((part) => toolCategory(resolveToolName(part)));
  // Calls are counted by category, not in the order they ran: read, search, read gives "Searched 1
  // thing, Read 2 items".
  const phrases = Object.entries(COUNTED).flatMap(([category, [verb, one, several]]) => {
    const count = categories.filter((each) => each === category).length;
    return count > 0 ? [`${verb} ${count} ${count === 1 ? one : several}`] : [];
  });
  // Every call falls into one of the four categories, so this wording is reached only with an
  // empty list.
  return phrases.join(", ") || `Used ${parts.length} tools`;
}
