import { ALL_PROGRAMS, type IncomeMessage } from "./types";

export const message = (
  type: IncomeMessage["type"],
  text: string,
  calculationSteps: string[],
  programs: IncomeMessage["programs"] = ALL_PROGRAMS,
): IncomeMessage => ({ type, message: text, programs, calculationSteps });

/** The same message about two years is said once, where it came first. */
export function withoutRepeats(messages: IncomeMessage[]): IncomeMessage[] {
  return [...new Map(messages.map((entry) => [JSON.stringify(entry), entry])).values()];
}
