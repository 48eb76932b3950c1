interface PropertyFacts {
  constructionMethodType?: string | undefined;
  projectLegalStructureType?: string | undefined;
  numberOfUnits?: number | undefined;
  isPud?: boolean | undefined;
}

type InferredPropertyType = "Manufactured" | "Condo" | "Co-op" | "Multi-Family" | "PUD" | "SingleFamily";

/** The way of building counts before the surroundings: a manufactured home in a condominium is no condo. */
export function inferPropertyType(facts: PropertyFacts): InferredPropertyType {
  if (facts.constructionMethodType === "Manufactured") return "Manufactured";
  if (facts.projectLegalStructureType === "Condominium") return "Condo";
  if (facts.projectLegalStructureType === "Cooperative") return "Co-op";
  if ((facts.numberOfUnits ?? 1) > 1) return "Multi-Family";
  return facts.isPud ? "PUD" : "SingleFamily";
}
