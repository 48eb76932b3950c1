import type { SETTINGS_OPERATIONS } from "@velto/definitions/web-endpoints";
import { notYet, refuse, type Endpoint, type Member } from "../endpoint";

type Operation = (typeof SETTINGS_OPERATIONS)[number];

// The screens show a failure of the first and the last in place; a secret that isn't sealed must never look like one.
const operations: Record<Operation, (args: unknown[], member: Member) => unknown> = {
  ingestTestLead: () => ({ error: notYet("Sending a test lead") }),
  encryptConnectionSecret: () => refuse(501, notYet("Storing this secret")),
  testEllieMae: () => ({ status: "error", message: notYet("Testing this connection") }),
};

export const runSettingsOperation: Endpoint<"runSettingsOperation"> = ({ operation, args }, member) =>
  operations[operation](args, member);
