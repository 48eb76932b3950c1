/*
 * Reads the employers and the income items of a borrower. The file keeps them in separate lists,
 * and a relationship ties an income to its job: readIncome looks it up in the deal and stores the
 * employer's label, which matches a sourceLabel from readEmployer. The search for a telephone
 * number is shared with the contacts of borrowers.
 */
import type { Deal } from "./deal";
import { parseLoanAddress } from "./property";
import {
  asXmlRecord,
  factsOf,
  whenPresent,
  xmlBoolean,
  xmlDate,
  xmlExtension,
  xmlItems,
  xmlNumber,
  xmlPath,
  xmlString,
} from "./values";
import type { XmlRecord } from "./xml";

export function readEmployer(deal: Deal, employer: XmlRecord) {
  const employment = asXmlRecord(employer.EMPLOYMENT);
  const extension = xmlExtension(employment, "EMPLOYMENT_EXTENSION");
  const entity = asXmlRecord(employer.LEGAL_ENTITY);
  // Just these fields are taken over, and zip is renamed to postalCode; a spread would bring in
  // whatever else the address reader returns.
  const { streetAddress, unitNumber, city, state, zip, countryCode } = parseLoanAddress(employer.ADDRESS);
  // An employer may have several contacts with several points each. They are put into one list, so
  // that the first number among all of them is found.
  const contactPoints = xmlItems(entity.CONTACTS, "CONTACT").flatMap((contact) =>
    xmlItems(contact.CONTACT_POINTS, "CONTACT_POINT"),
  );
  // The name of a legal entity goes first; an employer who is a person has it under INDIVIDUAL
  // instead. The monthly income is the figure stated with the job, not a sum of the income items.
  return {
    sourceLabel: xmlString(employer.label),
    sourcePath: deal.pathOf(employer),
    fullName:
      xmlString(xmlPath(entity, "LEGAL_ENTITY_DETAIL").FullName) ??
      xmlString(xmlPath(employer, "INDIVIDUAL", "NAME").FullName),
    streetAddress,
    unitNumber,
    city,
    state,
    postalCode: zip,
    countryCode,
    aliases: whenPresent(entity.ALIASES, (aliases) =>
      factsOf(xmlItems(aliases, "ALIAS"), (alias) => xmlString(asXmlRecord(alias.NAME).FullName)),
    ),
    contactPointTelephone: telephoneAmong(contactPoints),
    monthlyIncomeAmount: xmlNumber(employment.EmploymentMonthlyIncomeAmount),
    ownershipInterestType: xmlString(employment.OwnershipInterestType),
    isForeignIncome: xmlBoolean(extension.ForeignIncomeIndicator),
    isSeasonalIncome: xmlBoolean(extension.SeasonalIncomeIndicator),
    isSpecialRelationship: xmlBoolean(employment.SpecialBorrowerEmployerRelationshipIndicator),
    classification: xmlString(employment.EmploymentClassificationType),
    positionDescription: xmlString(employment.EmploymentPositionDescription),
    startDate: xmlDate(employment.EmploymentStartDate),
    endDate: xmlDate(employment.EmploymentEndDate),
    status: xmlString(employment.EmploymentStatusType),
    isSelfEmployment: xmlBoolean(employment.EmploymentBorrowerSelfEmployedIndicator),
    monthsInLineOfWork: xmlNumber(employment.EmploymentTimeInLineOfWorkMonthsCount),
  };
}

/** The first one that is filled in. */
export function telephoneAmong(contactPoints: XmlRecord[]): string | undefined {
  // Points without a number, such as an email address, are passed over, so a telephone needn't
  // come first.
  return factsOf(contactPoints, (point) =>
    xmlString(asXmlRecord(point.CONTACT_POINT_TELEPHONE).ContactPointTelephoneValue),
  )[0];
}

export function readIncome(deal: Deal, item: XmlRecord) {
  const detail = asXmlRecord(item.CURRENT_INCOME_ITEM_DETAIL);
  const incomeType = xmlString(detail.IncomeType);
  const sourceLabel = xmlString(item.label);
  // An income that is linked to two employers keeps the first. Without a label or a link, linked
  // gives an empty list and employerLabel is undefined.
  return {
    sourceLabel,
    sourcePath: deal.pathOf(item),
    employerLabel: deal.linked("CURRENT_INCOME_ITEM_IsAssociatedWith_EMPLOYER", sourceLabel)[0],
    // The standard itself misspells this one.
    incomeType: incomeType === "AccessoryUnitIincome" ? "AccessoryUnitIncome" : incomeType,
    incomeTypeOtherDescription: xmlString(detail.IncomeTypeOtherDescription),
    employmentIncomeIndicator: xmlBoolean(detail.EmploymentIncomeIndicator),
    monthlyTotalAmount: xmlNumber(detail.CurrentIncomeMonthlyTotalAmount),
  };
}
