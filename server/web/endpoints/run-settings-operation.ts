import { api } from "@velto/backend/convex/_generated/api";
import type { SETTINGS_OPERATIONS } from "@velto/definitions/web-endpoints";
import { ConvexError } from "convex/values";
import { z } from "zod";
import { refuse, type Endpoint, type Member } from "../endpoint";

type Operation = (typeof SETTINGS_OPERATIONS)[number];

const slugArgs = z.tuple([z.string()]);
const secretArgs = z.tuple([z.string()]);
const encompassArgs = z.tuple([
  z.strictObject({
    clientId: z.string(),
    clientSecret: z.string(),
    instanceId: z.string(),
    username: z.string(),
    password: z.string(),
  }),
]);

function read<Args>(schema: z.ZodType<Args>, args: unknown[]): Args {
  const found = schema.safeParse(args);
  // The refusal doesn't quote the input, which may be a secret.
  return found.success ? found.data : refuse(400, "The request is incomplete or wrong.");
}

// Secrets pass through to the backend, which alone can seal them, in the member's name.
const operations: Record<Operation, (args: unknown[], member: Member) => unknown> = {
  ingestTestLead: async (args, member) => {
    const [slug] = read(slugArgs, args);
    return (await member.backend()).mutation(api.leadProviders.ingestTestLead, { slug });
  },
  encryptConnectionSecret: async (args, member) => {
    const [secret] = read(secretArgs, args);
    return (await member.backend()).action(api.connectionSecrets.seal, { secret });
  },
  testEllieMae: async (args, member) => {
    const [login] = read(encompassArgs, args);
    try {
      return {
        status: "success",
        ...(await (await member.backend()).action(api.connectionSecrets.testEncompass, login)),
      };
    } catch (error) {
      if (error instanceof ConvexError && typeof error.data === "string")
        return { status: "error", message: error.data };
      throw error;
    }
  },
};

export const runSettingsOperation: Endpoint<"runSettingsOperation"> = ({ operation, args }, member) =>
  operations[operation](args, member);
