import { useDraft } from "@/lib/data/drafts";
import type { TaskMessage } from "./task-cache";

export type Medium = TaskMessage["medium"];

/** Replies that somebody writes, each in its own channel. */
export const useTaskDrafts = (taskId: string) => useDraft<Partial<Record<Medium, string>>>(`task:${taskId}`, {});
