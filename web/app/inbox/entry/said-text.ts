import type { api } from "@velto/backend/convex/_generated/api";
import { localFormat } from "@velto/utils/local-format";
import type { FunctionReturnType } from "convex/server";

export type Refusal = NonNullable<FunctionReturnType<typeof api.permissions.get>>["refused"][number];

const day = localFormat({ month: "short", day: "numeric", year: "numeric" });

/** When and with which words a person refused: "Jan 5, 2026, (804) 555-0101: “STOP”". */
export function saidText({ at, way, words, heardBy, isStranger }: Refusal): string {
  const who = heardBy ? `noted by ${heardBy}` : way;
  return `${day.format(at)}, ${who}: “${words}”${isStranger ? " Somebody else is reached there." : ""}`;
}
