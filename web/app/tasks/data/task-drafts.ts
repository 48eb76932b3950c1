import { useDraft } from "@/lib/data/drafts";
import type { Task, TaskMessage } from "./task-cache";

export type Medium = TaskMessage["medium"];

type Drafts = Partial<Record<Medium, string>>;

/** Replies that somebody writes, each in its own channel. */
export const useTaskDrafts = (taskId: string) => useDraft<Drafts>(`task:${taskId}`, {});

/** A text that was written for them stands in its channel until they change it. */
export const withDraft = (typed: Drafts, draft: Task["draft"]): Drafts =>
  draft ? { [draft.medium]: draft.text, ...typed } : typed;
