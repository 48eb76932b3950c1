const PEOPLE = [
  ["Test", "Merriweather", "412 Juniper Ct", "Dublin", "43017"],
  ["Test", "Okonkwo", "88 Harbor View Ln", "Sandusky", "44870"],
  ["Test", "Lindqvist", "1260 Orchard Ridge Rd", "Delaware", "43015"],
  ["Test", "Ferreira", "29 Millstone Way", "Oxford", "45056"],
] as const;

/** An invented person, at a number that belongs to nobody. Each call invents another one. */
export function inventedLead(now: number) {
  const [firstName, lastName, streetAddress, city, zip] = PEOPLE[now % PEOPLE.length]!;
  const number = String(now).slice(-7);
  return {
    primaryBorrower: {
      firstName,
      lastName,
      email: `test.${number}@example.com`,
      phone: `+1614555${String(110 + (now % 80)).padStart(4, "0")}`,
    },
    subjectProperty: { streetAddress, city, state: "oh", zip, estimatedValue: 410_000 },
    app: { leadProviderExternalId: `test-${now}` },
    loanSetup: { loanAmount: 328_000, refiOrPurchase: "purchase" },
  };
}
