type Field = HTMLInputElement | HTMLTextAreaElement;

/**
 * Changes a field as typing does: listeners on the field and the component that owns its value hear of the new text.
 */
export function typeInto(field: Field, text: string): void {
  // React notices only what passes by the property that it has put on the element itself.
  const native = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field) as Field, "value");
  native?.set?.call(field, text);
  field.dispatchEvent(new Event("input", { bubbles: true }));
}
