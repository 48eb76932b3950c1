import type { TaskMessage } from "../data/task-cache";

export const MEDIUM_LABELS: Record<TaskMessage["medium"], string> = { sms: "SMS", email: "Email" };
