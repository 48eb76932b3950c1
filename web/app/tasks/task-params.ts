import { createSerializer, parseAsString, parseAsStringLiteral, useQueryStates } from "nuqs";
import { createSearchParamsCache } from "@/lib/navigation/search-params";

export const taskSearchParams = {
  status: parseAsStringLiteral(["open", "completed"]).withDefault("open"),
  taskId: parseAsString.withDefault(""),
};

export const taskSearchParamsCache = createSearchParamsCache(taskSearchParams);

export const serializeTaskParams = createSerializer(taskSearchParams);

/** What the address says, and the way to change it. */
export const useTaskAddress = () => useQueryStates(taskSearchParams, { history: "replace" });

/** Page size of the task list, and of a task's messages. */
export const TASK_PAGE = 30;
