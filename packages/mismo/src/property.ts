import { inferPropertyType } from "@velto/utils/property-type";
import { normalizeZipCode } from "@velto/utils/zip-code";
import {
  asXmlArray,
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
import type { XmlRecord, XmlValue } from "./xml";

export function parseLoanAddress(element: XmlValue | undefined) {
  const address = asXmlRecord(element);
  const zip = xmlString(address.PostalCode);
  return {
    city: xmlString(address.CityName),
    countryCode: xmlString(address.CountryCode),
    county: xmlString(address.CountyName),
    state: xmlString(address.StateCode)?.toLowerCase(),
    streetAddress: xmlString(address.AddressLineText),
    unitNumber: xmlString(address.AddressUnitIdentifier),
    zip: zip && normalizeZipCode(zip),
  };
}

/** Reads a PROPERTY or a SUBJECT_PROPERTY, which hold the same. */
export function parseLoanProperty(element: XmlValue | undefined) {
  const property = asXmlRecord(element);
  const detail = asXmlRecord(property.PROPERTY_DETAIL);
  const location = asXmlRecord(property.LOCATION_IDENTIFIER);
  const project = xmlPath(property, "PROJECT", "PROJECT_DETAIL");
  const valuation = xmlPath(property, "PROPERTY_VALUATIONS", "PROPERTY_VALUATION", "PROPERTY_VALUATION_DETAIL");
  const contract = xmlPath(property, "SALES_CONTRACTS", "SALES_CONTRACT");
  const contractDetail = asXmlRecord(contract.SALES_CONTRACT_DETAIL);
  const appraisedValue = xmlNumber(valuation.PropertyValuationAmount);
  const classification = {
    constructionMethodType: xmlString(detail.ConstructionMethodType),
    projectLegalStructureType: xmlString(project.ProjectLegalStructureType),
    numberOfUnits: xmlNumber(detail.FinancedUnitCount),
    isPud: xmlBoolean(detail.PUDIndicator),
  };
  return {
    ...parseLoanAddress(property.ADDRESS),
    ...classification,
    propertyType: inferPropertyType(classification),
    accessoryDwellingUnitCount: xmlNumber(
      xmlExtension(detail, "PROPERTY_DETAIL_EXTENSION").AccessoryDwellingUnitTotalCount,
    ),
    acquisitionDate: xmlDate(detail.PropertyAcquiredDate),
    appraisalIdentifier: xmlString(valuation.AppraisalIdentifier),
    appraisedValue,
    attachmentType: xmlString(detail.AttachmentType),
    censusTractIdentifier: xmlString(xmlPath(location, "CENSUS_INFORMATION").CensusTractIdentifier),
    communityPropertyState: xmlBoolean(detail.CommunityPropertyStateIndicator),
    condominiumProjectIdentifier: xmlString(
      xmlExtension(project, "PROJECT_DETAIL_EXTENSION").CondominiumProjectIdentifier,
    ),
    currentUsageType: usage(detail.PropertyCurrentUsageType),
    deedRestrictionTermMonthsCount: deedRestrictionTerm(property),
    estimatedValue: xmlNumber(detail.PropertyEstimatedValueAmount) ?? appraisedValue,
    existingCleanEnergyLien: xmlBoolean(detail.PropertyExistingCleanEnergyLienIndicator),
    fhaSecondaryResidence: xmlBoolean(detail.FHASecondaryResidenceIndicator),
    fipsCountyCode: xmlString(xmlPath(location, "FIPS_INFORMATION").FIPSCountyCode),
    fipsStateNumericCode: xmlString(xmlPath(location, "FIPS_INFORMATION").FIPSStateNumericCode),
    fnmCondominiumProjectIdentifier: xmlString(project.FNMCondominiumProjectManagerProjectIdentifier),
    grossRentalIncome: xmlNumber(detail.RentalEstimatedGrossMonthlyRentAmount),
    groundLeaseExpirationDate: xmlDate(detail.PropertyGroundLeaseExpirationDate),
    inProject: xmlBoolean(detail.PropertyInProjectIndicator),
    manufacturedHomeWidthType: xmlString(
      xmlPath(property, "MANUFACTURED_HOME", "MANUFACTURED_HOME_DETAIL").ManufacturedHomeWidthType,
    ),
    mixedUsage: xmlBoolean(detail.PropertyMixedUsageIndicator),
    msaIdentifier: xmlString(xmlPath(location, "GENERAL_IDENTIFIER").MSAIdentifier),
    netRentalIncome: xmlNumber(detail.RentalEstimatedNetMonthlyRentAmount),
    projectDesign: xmlString(project.ProjectDesignType),
    projectName: xmlString(project.ProjectName),
    propertyDataIdentifier: xmlString(
      xmlExtension(valuation, "PROPERTY_VALUATION_DETAIL_EXTENSION").PropertyDataIdentifier,
    ),
    propertyEstateType: xmlString(detail.PropertyEstateType),
    purchasePrice: xmlNumber(contractDetail.SalesContractAmount),
    salesConcessionAmounts: whenPresent(contract.SALES_CONCESSIONS, (concessions) =>
      factsOf(xmlItems(concessions, "SALES_CONCESSION"), (concession) => xmlNumber(concession.SalesConcessionAmount)),
    ),
    totalSalesConcessionAmount: xmlNumber(contractDetail.TotalSalesConcessionAmount),
    usageType: usage(detail.PropertyUsageType),
    yearBuilt: xmlString(detail.PropertyStructureBuiltYear),
  };
}

function usage(value: XmlValue | undefined): string | undefined {
  const type = xmlString(value);
  return type === "Investment" ? "Investor" : type;
}

function deedRestrictionTerm(property: XmlRecord): number | undefined {
  const restrictions = xmlItems(property.ENCUMBRANCES, "ENCUMBRANCE").flatMap((encumbrance) =>
    asXmlArray(asXmlRecord(encumbrance.DEED_RESTRICTIONS).DEED_RESTRICTION),
  );
  return factsOf(restrictions, (restriction) =>
    xmlNumber(xmlExtension(restriction, "DEED_RESTRICTION_EXTENSION").DeedRestrictionTermMonthsCount),
  )[0];
}
