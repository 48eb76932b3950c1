import { toastManager } from "../../components/toast";
import { spokenText } from "../screen-reader/spoken-text";

/** Sent by a button or dropped as a whole, as a filter is: nobody expects a single field of them to be stored. */
const FORMS = "form, [data-slot=group], [role=dialog]:not([data-keeps-itself], :has([data-keeps-itself]))";

/** The name of a field that stores what is entered by itself; nothing for fields of a form. Ask while it is shown. */
export function nameOfSavingField(input: HTMLInputElement): string | undefined {
  if (input.closest(FORMS)) return undefined;
  const label = input.labels?.[0];
  return input.ariaLabel || (label && spokenText(label)) || "Value";
}

/**
 * A member who leaves a page with a refused text never sees its sentence, and would later find the old value without an
 * explanation.
 */
export function showRefusedValue(name: string, text: string, refusal: string): void {
  const description = text ? `You entered ${text}. ${refusal}` : refusal;
  toastManager.add({ id: `untaken ${name}`, type: "error", title: `${name} Unchanged`, description });
}
