import { present } from "@velto/utils/present";
import { type Infer, v } from "convex/values";
import { literals } from "convex-helpers/validators";
import { enumChoice } from "../vocabulary/enum-choice";
import { mismo } from "../vocabulary/mismo";
import { RuleError } from "@velto/utils/rule-error";

export const PROPERTY_TYPE_OPTIONS = [
  { value: "singleFamily", label: "Single Family" },
  { value: "condo", label: "Condo" },
  { value: "pud", label: "Planned Unit Development (PUD)" },
  { value: "manufactured", label: "Manufactured" },
  { value: "coOp", label: "Co-Op" },
  { value: "multiUnit", label: "Multi-Unit" },
] as const;
export type ClassifiedPropertyType = (typeof PROPERTY_TYPE_OPTIONS)[number]["value"];
export const vClassifiedPropertyType = literals(...PROPERTY_TYPE_OPTIONS.map((option) => option.value));

const common = {
  attachment: v.optional(mismo.AttachmentBase),
  estate: v.optional(enumChoice(mismo.PropertyEstateBase)),
};
const construction = v.optional(enumChoice(mismo.ConstructionMethodBase));
const legalStructure = v.optional(mismo.ProjectLegalStructureBase);
const project = v.optional(v.object({ legalStructure, pud: v.optional(v.boolean()) }));
const unitCount = v.optional(v.number());
/** A condominium or co-op inside a planned unit development counts as the latter. */
const notPud = v.optional(v.literal(false));

export const PropertyClassification = v.union(
  v.object({ type: v.literal("singleFamily"), ...common, construction, project }),
  v.object({ type: v.literal("condo"), ...common, construction, pud: notPud }),
  v.object({ type: v.literal("pud"), ...common, construction, unitCount, legalStructure }),
  v.object({ type: v.literal("manufactured"), ...common, project, unitCount, mobileHome: v.optional(v.boolean()) }),
  v.object({ type: v.literal("coOp"), ...common, construction, pud: notPud }),
  v.object({ type: v.literal("multiUnit"), ...common, construction, project, unitCount }),
);
export type PropertyClassification = Infer<typeof PropertyClassification>;

export const MismoPropertyClassification = v.object({
  AttachmentType: v.optional(mismo.AttachmentBase),
  ConstructionMethodType: v.optional(mismo.ConstructionMethodBase),
  ConstructionMethodTypeOtherDescription: v.optional(v.string()),
  FinancedUnitCount: v.optional(v.number()),
  PUDIndicator: v.optional(v.boolean()),
  ProjectLegalStructureType: v.optional(mismo.ProjectLegalStructureBase),
  PropertyEstateType: v.optional(mismo.PropertyEstateBase),
  PropertyEstateTypeOtherDescription: v.optional(v.string()),
});
export type MismoPropertyClassification = Infer<typeof MismoPropertyClassification>;

type Choice<Member extends string> = { value: Member } | { value: "Other"; description?: string };

/** The property's descriptors for a loan file. Throws when the classification contradicts itself. */
export function propertyToMismo(classification: PropertyClassification): MismoPropertyClassification {
  assertConsistent(classification);
  return present({ ...sharedDescriptors(classification), ...descriptorsOfType(classification) });
}

function assertConsistent(classification: PropertyClassification): void {
  const units = "unitCount" in classification ? classification.unitCount : undefined;
  const fewestUnits = classification.type === "multiUnit" ? 2 : 1;
  if (units !== undefined && (!Number.isInteger(units) || units < fewestUnits))
    throw new RuleError("Unit count must be a positive integer (at least two for Multi-Unit)");

  if (classification.type !== "singleFamily") return;
  const structure = classification.project?.legalStructure;
  const method = classification.construction?.value;
  if (
    classification.project?.pud ||
    structure === "Condominium" ||
    structure === "Cooperative" ||
    method === "Manufactured" ||
    method === "MobileHome"
  )
    throw new RuleError("Use the matching property type for a manufactured home or project unit");
}

function sharedDescriptors(classification: PropertyClassification): MismoPropertyClassification {
  const { attachment, estate } = classification;
  const method = "construction" in classification ? classification.construction : undefined;
  const within = "project" in classification ? classification.project : undefined;
  return {
    AttachmentType: attachment,
    ConstructionMethodType: method?.value,
    ConstructionMethodTypeOtherDescription: descriptionOf(method),
    FinancedUnitCount: "unitCount" in classification ? classification.unitCount : undefined,
    PUDIndicator: within?.pud,
    ProjectLegalStructureType: within?.legalStructure,
    PropertyEstateType: estate?.value,
    PropertyEstateTypeOtherDescription: descriptionOf(estate),
  };
}

function descriptorsOfType(classification: PropertyClassification): MismoPropertyClassification {
  switch (classification.type) {
    case "singleFamily":
      return { FinancedUnitCount: 1 };
    case "condo":
      return {
        FinancedUnitCount: 1,
        ProjectLegalStructureType: "Condominium",
        PUDIndicator: classification.pud,
      };
    case "coOp":
      return {
        FinancedUnitCount: 1,
        ProjectLegalStructureType: "Cooperative",
        PUDIndicator: classification.pud,
      };
    case "pud":
      return { PUDIndicator: true, ProjectLegalStructureType: classification.legalStructure };
    case "manufactured":
      return { ConstructionMethodType: classification.mobileHome ? "MobileHome" : "Manufactured" };
    case "multiUnit":
      return {};
    default:
      return classification satisfies never;
  }
}

function descriptionOf(choice: Choice<string> | undefined): string | undefined {
  return choice?.value === "Other" && "description" in choice ? choice.description : undefined;
}

/**
 * The classification that descriptors of a loan file stand for; `propertyToMismo` gives the same descriptors again.
 * Absent when they don't tell a house from a building of several units: both need a unit count.
 */
export function propertyFromMismo(mismoProperty: MismoPropertyClassification): PropertyClassification | undefined {
  const {
    ConstructionMethodType: method,
    ProjectLegalStructureType: legalStructure,
    PUDIndicator: pud,
  } = mismoProperty;
  const count = mismoProperty.FinancedUnitCount;
  const unitCount = count !== undefined && Number.isInteger(count) && count > 0 ? count : undefined;
  const common = {
    attachment: mismoProperty.AttachmentType,
    estate: choiceOf(mismoProperty.PropertyEstateType, mismoProperty.PropertyEstateTypeOtherDescription),
  };
  const project = legalStructure === undefined && pud === undefined ? undefined : present({ legalStructure, pud });

  if (method === "Manufactured" || method === "MobileHome") {
    const mobileHome = method === "MobileHome" ? true : undefined;
    return present({ type: "manufactured", ...common, project, unitCount, mobileHome });
  }
  const construction = choiceOf(method, mismoProperty.ConstructionMethodTypeOtherDescription);
  if (unitCount !== undefined && unitCount > 1)
    return present({ type: "multiUnit", ...common, construction, project, unitCount });
  if (pud) return present({ type: "pud", ...common, construction, unitCount, legalStructure });
  if (legalStructure === "Condominium") return present({ type: "condo", ...common, construction, pud });
  if (legalStructure === "Cooperative") return present({ type: "coOp", ...common, construction, pud });
  return unitCount === 1 ? present({ type: "singleFamily", ...common, construction, project }) : undefined;
}

function choiceOf<Member extends string>(value: Member | undefined, description: string | undefined) {
  if (value === undefined) return undefined;
  if (value === "Other") return present({ value: "Other" as const, description });
  return { value: value as Exclude<Member, "Other"> };
}
