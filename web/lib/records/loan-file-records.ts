import { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";
import { recordPatcher, within } from "./record-patcher";

// Add a line here for each query whose result contains one of these records, and every change of the record is shown
// there at once.

export type LoanPerson = FunctionReturnType<typeof api.loanPeople.listForLoan>[number];
export type LoanProperty = FunctionReturnType<typeof api.loanProperties.list>[number];
export type LoanScenario = NonNullable<FunctionReturnType<typeof api.loans.getWithRelations>["activeScenario"]>;

/** A person on a loan: `patchPerson(store, personId, { firstName })`. */
export const patchPerson = recordPatcher<LoanPerson>(
  within(api.loanPeople.get),
  within(api.loanPeople.listForLoan),
  within(api.loans.workspace, "people", "primaryPerson", "secondaryPerson"),
);

export const patchProperty = recordPatcher<LoanProperty>(
  within(api.loanProperties.list),
  within(api.loans.getWithRelations, "subjectProperty"),
  within(api.loans.workspace, "loan.subjectProperty"),
);

export const patchScenario = recordPatcher<LoanScenario>(
  within(api.loanScenarios.list),
  within(api.loanEscrow.get, "scenario"),
  within(api.loans.getWithRelations, "activeScenario"),
  within(api.loans.workspace, "loan.activeScenario"),
);
