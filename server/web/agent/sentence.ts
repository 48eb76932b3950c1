import { ConvexError } from "convex/values";
import { AgentRefusal, TurnFailure } from "./refusal";
import { ToolError } from "./tools/tool";

/** What members may read of a failure: sentences that were written for them, and no details of the program's faults. */
export function sentenceOf(error: unknown): string {
  if (error instanceof ConvexError) {
    const data = error.data as string | { message: string };
    return typeof data === "string" ? data : data.message;
  }
  if (error instanceof AgentRefusal || error instanceof TurnFailure || error instanceof ToolError) return error.message;
  console.error("The agent failed:", error instanceof Error ? error.message : error);
  return "Something went wrong. Try again.";
}
