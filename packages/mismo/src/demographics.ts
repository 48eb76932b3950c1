/*
 * Flattens a borrower's answers on ethnicity, race and gender into a record that readRole spreads
 * into the borrower. The answers are spread over the monitoring element, its detail and the
 * extensions of both, so these are opened first. Ethnicities, origins and races are lists, as a
 * person may give several answers.
 */
import { asXmlRecord, factsOf, whenPresent, xmlBoolean, xmlExtension, xmlItems, xmlString } from "./values";
import type { XmlRecord } from "./xml";

/**
 * The file writes this as if it were one more gender; readDemographics turns it into a flag of its
 * own.
 */
const BOTH_GENDERS = "ApplicantSelectedBothMaleAndFemale";

/** The answers that the government asks lenders to report. */
export function readDemographics(monitoring: XmlRecord) {
  const detail = asXmlRecord(monitoring.GOVERNMENT_MONITORING_DETAIL);
  const detailExtension = xmlExtension(detail, "GOVERNMENT_MONITORING_DETAIL_EXTENSION");
  const extension = xmlExtension(monitoring, "GOVERNMENT_MONITORING_EXTENSION");
  // The extension's answer goes first, and the detail's counts where the extension has none.
  const gender = xmlString(detailExtension.HMDAGenderType ?? detail.HMDAGenderType);
  // For the combined answer hmdaGender is undefined and hmdaGenderBothSelected is true. For
  // "Female" it is the other way round: the gender is kept and the flag is undefined, not false.
  // Of the descriptions of other origins, the first is kept.
  return {
    applicationTakenMethod: xmlString(detailExtension.ApplicationTakenMethodType),
    hmdaEthnicity: whenPresent(extension.HMDA_ETHNICITIES, (ethnicities) =>
      factsOf(xmlItems(ethnicities, "HMDA_ETHNICITY"), (ethnicity) => xmlString(ethnicity.HMDAEthnicityType)),
    ),
    hmdaEthnicityCollectedByObservation: xmlBoolean(
      detail.HMDAEthnicityCollectedBasedOnVisualObservationOrSurnameIndicator,
    ),
    hmdaEthnicityOrigins: whenPresent(monitoring.HMDA_ETHNICITY_ORIGINS, (origins) =>
      factsOf(xmlItems(origins, "HMDA_ETHNICITY_ORIGIN"), (origin) => xmlString(origin.HMDAEthnicityOriginType)),
    ),
    hmdaEthnicityOriginOtherDescription: factsOf(
      xmlItems(monitoring.HMDA_ETHNICITY_ORIGINS, "HMDA_ETHNICITY_ORIGIN"),
      (origin) => xmlString(origin.HMDAEthnicityOriginTypeOtherDescription),
    )[0],
    hmdaGender: gender === BOTH_GENDERS ? undefined : gender,
    hmdaGenderBothSelected: gender === BOTH_GENDERS || undefined,
    hmdaGenderCollectedByObservation: xmlBoolean(detail.HMDAGenderCollectedBasedOnVisualObservationOrNameIndicator),
    hmdaRace: whenPresent(monitoring.HMDA_RACES, (races) => factsOf(xmlItems(races, "HMDA_RACE"), raceType)),
    hmdaRaceCollectedByObservation: xmlBoolean(detail.HMDARaceCollectedBasedOnVisualObservationOrSurnameIndicator),
    hmdaRaceDesignations: whenPresent(monitoring.HMDA_RACES, (races) =>
      xmlItems(races, "HMDA_RACE").flatMap(readDesignations),
    ),
    refusedEthnicity: xmlBoolean(detail.HMDAEthnicityRefusalIndicator),
    refusedGender: xmlBoolean(detail.HMDAGenderRefusalIndicator),
    refusedRace: xmlBoolean(detail.HMDARaceRefusalIndicator),
  };
}

const raceType = (race: XmlRecord) => xmlString(asXmlRecord(race.HMDA_RACE_DETAIL).HMDARaceType);

/**
 * A race with two designations gives two records that repeat its raceType, by which they can be
 * matched with hmdaRace. A race without designations adds none here, but its type still stands in
 * hmdaRace.
 */
function readDesignations(race: XmlRecord) {
  return xmlItems(race.HMDA_RACE_DESIGNATIONS, "HMDA_RACE_DESIGNATION").map((designation) => {
    const extension = xmlExtension(designation, "HMDA_RACE_DESIGNATION_EXTENSION");
    return {
      raceType: raceType(race),
      designationType: xmlString(extension.HMDARaceDesignationType),
      otherAsianDescription: xmlString(extension.HMDARaceDesignationOtherAsianDescription),
      otherPacificIslanderDescription: xmlString(extension.HMDARaceDesignationOtherPacificIslanderDescription),
    };
  });
}
