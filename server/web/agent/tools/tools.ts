import { setTimeout as wait } from "node:timers/promises";
import * as z from "zod/mini";
import { changeTools } from "./changes";
import { dayTools } from "./day";
import { loanTools } from "./loans";
import { pipelineTools } from "./pipeline";
import { type Tool, tool } from "./tool";

const askQuestion = tool({
  name: "ask_question",
  description: "Asks the member when something is open that only they can know. Offer options where you can.",
  input: {
    question: z.string().check(z.minLength(1), z.maxLength(1000)),
    options: z.optional(z.array(z.string().check(z.minLength(1), z.maxLength(100))).check(z.maxLength(6))),
  },
  begin: ({ question, options = [] }) => ({ question: { prompt: question, options } }),
});

const todo = tool({
  name: "todo",
  description: "Keeps your plan for a longer task. Give all of its steps each time.",
  input: {
    todos: z
      .array(
        z.object({
          content: z.string().check(z.maxLength(300)),
          status: z.enum(["pending", "in_progress", "completed"]),
        }),
      )
      .check(z.maxLength(30)),
  },
  begin: ({ todos }) => ({ result: { todos } }),
});

const sleep = tool({
  name: "sleep",
  description: "Waits, as for findings that are running.",
  input: { seconds: z.number().check(z.minimum(0), z.maximum(60)) },
  async begin({ seconds }, { signal }) {
    await wait(seconds * 1000, undefined, { signal });
    return { result: { seconds } };
  },
});

/** All tools that can run. Calls by any other name are refused. */
export const tools = new Map<string, Tool>(
  [...pipelineTools, ...loanTools, ...dayTools, ...changeTools, askQuestion, todo, sleep].map((each) => [
    each.model.name,
    each,
  ]),
);
