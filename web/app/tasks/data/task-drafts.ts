import { useDraft } from "@/lib/data/drafts";
import type { Task, TaskMessage } from "./task-cache";

export type Medium = TaskMessage["medium"];

type Drafts = Partial<Record<Medium, string>>;

/** The unsent replies to a task, one per channel. */
export const useTaskDrafts = (taskId: string) => useDraft<Drafts>(`task:${taskId}`, {});

/** A reply drafted by the program is shown in its channel until the member changes it. */
export const withDraft = (typed: Drafts, draft: Task["draft"]): Drafts =>
  draft ? { [draft.medium]: draft.text, ...typed } : typed;
