import type { FullPerson, SavePerson } from "./borrower-page-client";

export type Answers = NonNullable<Parameters<SavePerson>[0]["demographics"]>;
type Given = Partial<NonNullable<FullPerson["demographics"]>> & Answers;

export interface Choice {
  /** A group that the choice belongs to, before the slash. */
  value: string;
  label: string;
}

/** Stands for "I do not wish to provide this information". */
const REFUSED = "refused";
const refusal: Choice = { value: REFUSED, label: "I do not wish to provide this information" };

export const ETHNICITIES: readonly Choice[] = [
  { value: "HispanicOrLatino", label: "Hispanic or Latino" },
  { value: "HispanicOrLatino/Mexican", label: "Mexican" },
  { value: "HispanicOrLatino/PuertoRican", label: "Puerto Rican" },
  { value: "HispanicOrLatino/Cuban", label: "Cuban" },
  { value: "HispanicOrLatino/Other", label: "Other Hispanic or Latino" },
  { value: "NotHispanicOrLatino", label: "Not Hispanic or Latino" },
  refusal,
];

export const RACES: readonly Choice[] = [
  { value: "AmericanIndianOrAlaskaNative", label: "American Indian or Alaska Native" },
  { value: "Asian", label: "Asian" },
  { value: "Asian/AsianIndian", label: "Asian Indian" },
  { value: "Asian/Chinese", label: "Chinese" },
  { value: "Asian/Filipino", label: "Filipino" },
  { value: "Asian/Japanese", label: "Japanese" },
  { value: "Asian/Korean", label: "Korean" },
  { value: "Asian/Vietnamese", label: "Vietnamese" },
  { value: "Asian/Other", label: "Other Asian" },
  { value: "BlackOrAfricanAmerican", label: "Black or African American" },
  { value: "NativeHawaiianOrOtherPacificIslander", label: "Native Hawaiian or Other Pacific Islander" },
  { value: "NativeHawaiianOrOtherPacificIslander/NativeHawaiian", label: "Native Hawaiian" },
  { value: "NativeHawaiianOrOtherPacificIslander/GuamanianOrChamorro", label: "Guamanian or Chamorro" },
  { value: "NativeHawaiianOrOtherPacificIslander/Samoan", label: "Samoan" },
  { value: "NativeHawaiianOrOtherPacificIslander/Other", label: "Other Pacific Islander" },
  { value: "White", label: "White" },
  refusal,
];

export const SEXES: readonly Choice[] = [
  { value: "Female", label: "Female" },
  { value: "Male", label: "Male" },
  refusal,
];

/** Ticking a part ticks its group as well; refusing to answer clears all other answers. */
export function afterTick(before: readonly string[], chosen: readonly string[]): string[] {
  const added = chosen.find((value) => !before.includes(value));
  if (added === REFUSED) return [REFUSED];
  const [group] = added?.split("/") ?? [];
  const kept = new Set([...chosen.filter((value) => value !== REFUSED), ...(group ? [group] : [])]);
  return [...kept].filter((value) => !value.includes("/") || kept.has(value.split("/")[0]!));
}

const isWhole = (value: string) => value !== REFUSED && !value.includes("/");
const partsOf = (values: readonly string[]) => values.filter((value) => value.includes("/"));
const withRefusal = (refused: boolean | undefined, values: string[]) => (refused ? [REFUSED] : values);

export const ethnicityOf = ({ hmdaEthnicity = [], hmdaEthnicityOrigins = [], refusedEthnicity }: Given): string[] =>
  withRefusal(refusedEthnicity, [
    ...hmdaEthnicity,
    ...hmdaEthnicityOrigins.map((origin) => `HispanicOrLatino/${origin}`),
  ]);

export const ethnicityAnswers = (values: readonly string[]): Answers => ({
  hmdaEthnicity: values.filter(isWhole),
  hmdaEthnicityOrigins: partsOf(values).map((value) => value.split("/")[1]!),
  refusedEthnicity: values.includes(REFUSED),
});

export const raceOf = ({ hmdaRace = [], hmdaRaceDesignations = [], refusedRace }: Given): string[] =>
  withRefusal(refusedRace, [
    ...hmdaRace,
    ...hmdaRaceDesignations.map(({ raceType, designationType }) => `${raceType}/${designationType}`),
  ]);

/** Keeps what was written beside "Other". */
export const raceAnswers = (values: readonly string[], { hmdaRaceDesignations: known = [] }: Given): Answers => ({
  hmdaRace: values.filter(isWhole),
  hmdaRaceDesignations: partsOf(values).map((value) => {
    const [raceType, designationType] = value.split("/") as [string, string];
    const same = known.find((one) => one.raceType === raceType && one.designationType === designationType);
    return same ?? { raceType, designationType };
  }),
  refusedRace: values.includes(REFUSED),
});

export const sexOf = ({ hmdaGender, hmdaGenderBothSelected, refusedGender }: Given): string[] =>
  withRefusal(refusedGender, hmdaGenderBothSelected ? ["Female", "Male"] : hmdaGender ? [hmdaGender] : []);

export const sexAnswers = (values: readonly string[]): Answers => {
  const [gender = "", other] = values.filter(isWhole);
  return {
    hmdaGender: other ? "" : gender,
    hmdaGenderBothSelected: Boolean(other),
    refusedGender: values.includes(REFUSED),
  };
};
