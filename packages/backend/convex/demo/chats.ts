import { eventId } from "@velto/agent-chat/event-order";
import type { AgentChatEvent, AgentHappening } from "@velto/agent-chat/events";
import { withSetting } from "@velto/ai/message-setting";
import type { ModelMessage } from "@velto/ai/model";
import { LOAN_STAGE_LABELS } from "@velto/loan/loan-lifecycle";
import type { Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { appendEvents } from "../chats";
import { type DemoCall, type DemoChat, DEMO_CHATS, type DemoTurn, DRAFT } from "./chatTable";
import { DAY } from "./facts";
import { DEMO_LOANS } from "./loanTable";
import { loanWithKey } from "./loans";
import type { Demo, Member } from "./people";

const SECOND = 1000;

/** An officer's latest chats with the agent. Each of them can be continued. */
export async function addDemoChats(ctx: MutationCtx, { members, now }: Demo): Promise<void> {
  const nora = members.get("nora");
  if (!nora) return;
  const own = { orgId: nora.orgId, membershipId: nora._id };
  const draft = await ctx.db
    .query("chats")
    .withIndex("by_membershipId_isPending_startedAt", (q) => q.eq("membershipId", nora._id).eq("isPending", true))
    .first();
  if (!draft) await ctx.db.insert("chats", { ...own, title: "New Chat", isPending: true, pendingUserText: DRAFT });
  // Lists show the newest chat first, so the oldest is stored first.
  for (const chat of [...DEMO_CHATS, weeklyReview()].toReversed()) await addChat(ctx, nora, chat, now);
}

/** The whole pipeline in one long conversation. */
function weeklyReview(): DemoChat {
  const own = DEMO_LOANS.filter(({ officer, state }) => officer === "NC" && state === undefined);
  const [first, ...others] = own.map(({ key, borrowers, stage, rate, score, place: [city] }): DemoTurn => {
    const link = `[${key} ${borrowers.replace(/&.* /, "")}](/loans/${key})`;
    return {
      ask: `And ${key}?`,
      calls: [{ tool: "get_loan", input: { loanKey: key }, result: { loanKey: key } }],
      answer: `${link} in ${city}: ${LOAN_STAGE_LABELS[stage].toLowerCase()}, ${rate}%, score ${score}.`,
    };
  });
  return {
    daysAgo: 10,
    turns: first ? [{ ...first, ask: "Let's go through my pipeline, one loan after the other." }, ...others] : [],
  };
}

async function addChat(ctx: MutationCtx, member: Member, chat: DemoChat, now: number): Promise<void> {
  const startedAt = now - chat.daysAgo * DAY - 3600 * SECOND;
  const chatId = await ctx.db.insert("chats", {
    orgId: member.orgId,
    membershipId: member._id,
    title: chat.turns[0]!.ask.replace(/\[([^\]]+)\]\([^)]+\)/g, "$1").slice(0, 100),
    isPending: false,
    startedAt,
    ...(chat.pinned && { pinnedAt: now - chat.pinned }),
  });
  const story = new Story(`demo-${chatId}`, startedAt);
  for (const turn of chat.turns) await story.tell(ctx, member, turn);
  const { sessionId, events, messages, open, compactions } = story;
  await appendEvents(ctx, chatId, events);
  await ctx.db.patch(chatId, { rynSession: { sessionId }, ...(open && { attention: "waiting" as const }) });
  await ctx.db.insert("agentSessions", {
    sessionId,
    orgId: member.orgId,
    membershipId: member._id,
    status: open ? "waiting" : "idle",
    context: { messages, compactions, ...(open && { turn: open }) },
    nextIndex: events.length,
    updatedAt: now,
  });
}

/** Builds a conversation as the agent's service would have stored it. */
class Story {
  readonly sessionId: string;
  readonly events: AgentChatEvent[] = [];
  readonly messages: ModelMessage[] = [];
  /** The tool call on which the turn waits for its member. */
  open: object | undefined;
  compactions = 0;
  #at: number;

  constructor(sessionId: string, startedAt: number) {
    this.sessionId = sessionId;
    this.#at = startedAt;
  }

  async tell(ctx: MutationCtx, member: Member, turn: DemoTurn): Promise<void> {
    const { ask, thought, calls = [], answer, compacts } = turn;
    const turnId = `${this.sessionId}-turn-${this.events.length}`;
    const words = (type: "text.delta" | "reasoning.delta", partIndex: number, text: string): AgentHappening => ({
      type,
      data: { turnId, messageId: turnId, partIndex, text, done: true },
    });
    this.#at += 40 * SECOND;
    this.#add({ type: "turn.started", data: { turnId } });
    const message = { messageId: `${turnId}-user`, clientMessageId: `${turnId}-sent`, text: ask };
    this.#add({ type: "message.received", data: { turnId, ...message } });
    const sentAt = `${new Date(this.#at).toISOString().slice(0, 16).replace("T", ", ")} UTC`;
    this.messages.push({ role: "user", text: withSetting(ask, { sentAt }) });
    this.#add({ type: "step.started", data: { turnId, stepIndex: 0 } });
    if (thought) this.#add(words("reasoning.delta", 0, thought), 2);
    if (calls.length > 0) await this.#call(ctx, member, turnId, calls);
    if (answer === undefined) return;
    this.#add(words("text.delta", 1000, answer), 3);
    this.messages.push({ role: "assistant", text: answer, calls: [] });
    this.#add({ type: "step.completed", data: { turnId, stepIndex: calls.length > 0 ? 1 : 0 } });
    if (compacts) this.#compact(turnId);
    this.#add({ type: "turn.completed", data: { turnId } });
  }

  async #call(ctx: MutationCtx, member: Member, turnId: string, calls: DemoCall[]): Promise<void> {
    const named = calls.map((call, index) => ({ ...call, toolCallId: `${turnId}-call-${index}` }));
    this.messages.push({
      role: "assistant",
      text: "",
      calls: named.map(({ toolCallId, tool, input }) => ({ id: toolCallId, name: tool, input })),
    });
    this.#add({
      type: "actions.requested",
      data: {
        turnId,
        messageId: turnId,
        calls: named.map(({ toolCallId, tool, input }) => ({ toolCallId, toolName: tool, input })),
      },
    });
    for (const call of named) {
      const { toolCallId, tool, input } = call;
      if ("opens" in call) {
        const scenarioId = await scenarioOf(ctx, member, String(input.loanKey));
        const request = {
          requestId: `${toolCallId}-request`,
          prompt: call.opens.prompt,
          options: [
            { id: "approve", label: "Approve" },
            { id: "deny", label: "Deny", style: "danger" },
          ],
          allowFreeform: false,
          display: "approval",
        };
        const update = { noteRatePercent: call.opens.ratePercent };
        const writes = [{ name: "loanScenarioPricing:update", args: { scenarioId, update } }];
        const plan = { prompt: request.prompt, writes, result: input };
        this.#add({ type: "input.requested", data: { turnId, toolCallId, request } });
        this.open = { turnId, stepIndex: 0, requests: [{ toolCallId, toolName: tool, request, plan }] };
        continue;
      }
      const told =
        "result" in call
          ? { output: call.result }
          : "error" in call
            ? { error: call.error }
            : { denied: true as const };
      this.#add({ type: "action.result", data: { turnId, toolCallId, ...told } }, 1);
      const heard =
        "output" in told ? told.output : { error: "error" in told ? told.error : "The member denied this." };
      this.messages.push({ role: "tool", callId: toolCallId, name: tool, output: JSON.stringify(heard) });
    }
  }

  #compact(turnId: string): void {
    this.compactions += 1;
    const data = {
      sessionId: this.sessionId,
      turnId,
      stepIndex: 0,
      modelId: "velto/rules",
      sequence: this.compactions,
    };
    this.#add({ type: "compaction.requested", data }, 1);
    this.#add({ type: "compaction.completed", data }, 4);
  }

  #add(happening: AgentHappening, seconds = 0): void {
    this.#at += seconds * SECOND;
    const index = this.events.length;
    const meta = { id: eventId(this.sessionId, index), at: new Date(this.#at).toISOString(), deliveryIds: [] };
    this.events.push({ ...happening, index, meta });
  }
}

async function scenarioOf(ctx: MutationCtx, { orgId }: Member, key: string): Promise<Id<"loanScenarios"> | undefined> {
  return (await loanWithKey(ctx, orgId, key))?.activeScenarioId;
}
