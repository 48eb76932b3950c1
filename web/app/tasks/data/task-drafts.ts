import { useUnsent } from "@/lib/data/unsent";
import type { TaskMessage } from "./task-cache";

export type Medium = TaskMessage["medium"];

/** Replies that somebody writes, each in its own channel. */
export const useTaskDrafts = (taskId: string) => useUnsent<Partial<Record<Medium, string>>>(`task:${taskId}`, {});
