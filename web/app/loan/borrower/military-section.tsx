import { MILITARY_BRANCHES, MILITARY_STATUSES } from "@velto/loan/vocabulary/loan-fields";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { Listbox, ListboxOption } from "@velto/ui/components/listbox";
import { titleWords } from "@velto/utils/title";
import type { FullPerson, SavePerson } from "./borrower-page-client";
import { FormRow, FormSection } from "./form-section";

const options = (words: readonly string[]) =>
  words.map((word) => (
    <ListboxOption key={word} value={word}>
      {titleWords(word)}
    </ListboxOption>
  ));

/** Changes the first service; further ones stay as they are. */
export function MilitarySection({ person, save }: { person: FullPerson; save: SavePerson }) {
  const [service, ...others] = person.militaryServices ?? [];
  return (
    <FormSection title="Military">
      <FormRow>
        <Field className="w-full">
          <FieldLabel>Status</FieldLabel>
          <Listbox
            value={service?.status.value ?? null}
            onValueChange={(value) => {
              if (value) void save({ update: { militaryServices: [{ ...service, status: { value } }, ...others] } });
            }}
          >
            {options(MILITARY_STATUSES)}
          </Listbox>
        </Field>
        <Field className="w-full" disabled={!service}>
          <FieldLabel>Branch</FieldLabel>
          <Listbox
            disabled={!service}
            value={service?.branch?.value ?? null}
            onValueChange={(value) => {
              if (value && service)
                void save({ update: { militaryServices: [{ ...service, branch: { value } }, ...others] } });
            }}
          >
            {options(MILITARY_BRANCHES)}
          </Listbox>
        </Field>
      </FormRow>
    </FormSection>
  );
}
