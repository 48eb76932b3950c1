import * as z from "zod/mini";
import type { ProviderConfig } from "./agent-options";
import { chatCompletions } from "./chat-completions";
import type { LanguageModel } from "./model";
import { standIn } from "./stand-in/stand-in";

const modelSetting = z.object({
  /** Provider and model, as in "acme/large". What follows the first stroke is the name that the server knows. */
  id: z.string().check(z.regex(/^[\w-]+\/[\w./:-]+$/)),
  address: z.url({ protocol: /^https?$/ }),
  /** The environment variable that holds the key. */
  keyName: z.optional(z.string()),
  /** The provider neither keeps nor learns from what it is sent. */
  retainsNothing: z.optional(z.boolean()),
  /** What it can read at once. */
  contextTokens: z.optional(z.number().check(z.positive())),
});

export interface Model {
  id: string;
  provider: string;
  /** Without its provider. */
  name: string;
  retainsNothing: boolean;
  connect: () => LanguageModel;
}

/** What an organisation lets its members use. */
export interface ModelRules {
  enabled: boolean;
  zeroDataRetentionEnabled: boolean;
  providerAllowlistEnabled: boolean;
  modelAllowlistEnabled: boolean;
  providerConfig: ProviderConfig;
}

type Environment = Record<string, string | undefined>;

const CONTEXT_TOKENS = 128_000;

/** The models of `AGENT_MODELS`, in its order. In the sandbox a stand-in follows rules where none is named. */
export function connectedModels(environment: Environment): Model[] {
  const { AGENT_MODELS: given, SANDBOX, SANDBOX_DELAY } = environment;
  if (!given) return SANDBOX === "1" ? [ruleModel(SANDBOX_DELAY === "0" ? 0 : 30)] : [];
  return readSettings(given).map(({ id, address, keyName, retainsNothing = false, contextTokens }) => {
    const names = namesOf(id);
    const key = keyName && environment[keyName];
    const connect = () =>
      chatCompletions({ address, key, name: names.name, contextTokens: contextTokens ?? CONTEXT_TOKENS });
    return { id, ...names, retainsNothing, connect };
  });
}

function readSettings(given: string): z.infer<typeof modelSetting>[] {
  try {
    return z.array(modelSetting).parse(JSON.parse(given));
  } catch {
    throw new Error(
      'AGENT_MODELS must be a list like [{"id": "provider/model", "address": "https://…"}]: each id is a provider, a stroke and the name that the server knows, as in "local/llama3".',
    );
  }
}

const ruleModel = (pace: number): Model => ({
  id: "velto/rules",
  provider: "velto",
  name: "rules",
  retainsNothing: true,
  connect: () => standIn(pace),
});

function namesOf(id: string): Pick<Model, "provider" | "name"> {
  const stroke = id.indexOf("/");
  return { provider: id.slice(0, stroke), name: id.slice(stroke + 1) };
}

/** Why an organisation's members get no model. */
const REFUSALS = {
  off: {
    code: "agent_disabled",
    message: "The agent is off for your organization. An administrator turns it on in Settings, AI & Agents.",
  },
  noModel: { code: "no_model", message: "Ask your administrator to approve an AI model." },
  notConnected: { code: "no_model", message: "Ask your administrator to configure an AI provider." },
} as const;
export type ModelRefusal = (typeof REFUSALS)[keyof typeof REFUSALS];

/** The first that the organisation approved; the wanted one when it is among them. */
export function approvedModel(
  models: Model[],
  rules: ModelRules | null,
  wanted?: string,
): { model: Model; refusal?: never } | { model?: never; refusal: ModelRefusal } {
  if (!rules?.enabled) return { refusal: REFUSALS.off };
  if (models.length === 0) return { refusal: REFUSALS.notConnected };
  const approved = models.filter((each) => isApproved(each, rules));
  const model = approved.find(({ id }) => id === wanted) ?? approved[0];
  return model ? { model } : { refusal: REFUSALS.noModel };
}

function isApproved({ provider, name, retainsNothing }: Model, rules: ModelRules): boolean {
  const entry = Object.hasOwn(rules.providerConfig, provider) ? rules.providerConfig[provider] : undefined;
  if (rules.zeroDataRetentionEnabled && !retainsNothing) return false;
  if (rules.providerAllowlistEnabled && !entry?.enabled) return false;
  return !rules.modelAllowlistEnabled || (Object.hasOwn(entry?.models ?? {}, name) && entry!.models[name] === true);
}
