import type { LoanListView } from "@velto/loan/views/views";

/** Whose loans a list holds: a team's, everybody's, or the member's own. */
export interface LoanListScope {
  teamIdentifier?: string;
  workspace?: boolean;
}

/** The scope as the backend's lists, counts and views take it; absent keys, so that equal scopes are equal reads. */
export function scopeArguments({ teamIdentifier, workspace }: LoanListScope): {
  teamIdentifier?: string;
  workspace?: true;
} {
  if (workspace) return { workspace: true };
  return teamIdentifier === undefined ? {} : { teamIdentifier };
}

export function getLoanViewsPath(teamIdentifier?: string, workspace = false): string {
  if (workspace) return "/workspace/loans";
  return teamIdentifier === undefined ? "/my-loans" : `/teams/${encodeURIComponent(teamIdentifier)}/loans`;
}

export const getLoanViewHref = (id: string, teamIdentifier?: string, workspace?: boolean): string =>
  `${getLoanViewsPath(teamIdentifier, workspace)}/view/${encodeURIComponent(id)}`;

interface LoanListContext {
  teamIdentifier?: string;
  initialScope?: "organization";
  loanScope?: "organization";
  view: LoanListView;
}

const VIEW_SEGMENTS: Readonly<Record<string, LoanListView>> = {
  opportunities: "qualified",
  qualified: "qualified",
  credits: "credits",
  "in-process": "in-process",
  closed: "closed",
  appointments: "appointments",
};

/** Which list the member is looking at. */
export function getLoanListContext(pathname: string): LoanListContext {
  const segments = pathname.split("/").filter(Boolean);
  const last = segments.at(-1) ?? "";
  return {
    view: (Object.hasOwn(VIEW_SEGMENTS, last) && VIEW_SEGMENTS[last]) || "all",
    ...(segments[0] === "teams" && segments[1] && { teamIdentifier: decodeURIComponent(segments[1]) }),
    ...(segments[0] === "workspace" && { initialScope: "organization", loanScope: "organization" }),
  };
}
