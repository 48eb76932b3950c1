const ADDRESS_FIELDS = ["streetAddress", "addressLine2", "unitNumber", "city", "state", "zip", "countryCode"] as const;

type Address = Partial<Record<(typeof ADDRESS_FIELDS)[number] | "county", string>>;

/** Whether the update really moves the property: a repeated value changes nothing. */
export const changesAddress = (property: Address, update: Address): boolean =>
  ADDRESS_FIELDS.some((field) => update[field] !== undefined && update[field] !== property[field]);

/** The property after an edit. A new address loses its county, unless the edit brings one along. */
export function propertyUpdate<Property extends Address, Update extends Address>(
  property: Property,
  update: Update,
): Property & Update {
  const { county, ...rest } = property;
  const kept = changesAddress(property, update) || county === undefined ? rest : property;
  return { ...kept, ...update } as Property & Update;
}
