import { api } from "@velto/backend/convex/_generated/api";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { useFastQuery } from "@/lib/data/queries";
import { useUpdateBorrower } from "../people/use-update-borrower";
import { ContactSection } from "./contact-section";
import { DemographicsSection } from "./demographics-section";
import { IdentitySection } from "./identity-section";
import { MilitarySection } from "./military-section";
import { ResidenceSections } from "./residence-sections";

export type FullPerson = FunctionReturnType<typeof api.loanPeople.get>;

/** Promises whether the field may show what is stored. */
export type SavePerson = (edit: Omit<FunctionArgs<typeof api.loanPeople.update>, "personId">) => Promise<boolean>;

/** A borrower's personal details. Each field saves by itself. */
export function BorrowerPageClient(route: { loanKey: string; personId: string }) {
  const person = useFastQuery(api.loanPeople.get);
  const updateBorrower = useUpdateBorrower();
  const save: SavePerson = (edit) => updateBorrower({ personId: person._id, ...edit });
  return (
    <div className="flex flex-col gap-8">
      <IdentitySection person={person} save={save} />
      <ContactSection person={person} save={save} />
      <ResidenceSections person={person} route={route} save={save} />
      <MilitarySection person={person} save={save} />
      <DemographicsSection person={person} save={save} />
    </div>
  );
}
