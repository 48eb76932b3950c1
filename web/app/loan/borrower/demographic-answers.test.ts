import { expect, test } from "vitest";
import {
  afterTick,
  type Answers,
  ethnicityAnswers,
  ethnicityOf,
  raceAnswers,
  raceOf,
  sexAnswers,
  sexOf,
} from "./demographic-answers";

test.each([
  ["a part brings its whole", ["White"], ["White", "Asian/Korean"], ["White", "Asian/Korean", "Asian"]],
  ["without the whole its parts go", ["Asian", "Asian/Korean"], ["Asian/Korean"], []],
  ["a refusal stands alone", ["Asian"], ["Asian", "refused"], ["refused"]],
  ["an answer ends the refusal", ["refused"], ["refused", "White"], ["White"]],
])("%s", (_, before, chosen, expected) => {
  expect(afterTick(before, chosen)).toEqual(expected);
});

test("answers read as they were ticked, and keep what was written beside them", () => {
  const known: Answers = {
    hmdaRaceDesignations: [{ raceType: "Asian", designationType: "Other", otherAsianDescription: "Hmong" }],
  };
  const races = ["Asian", "White", "Asian/Other", "Asian/Korean"];
  const answers = raceAnswers(races, known);
  expect(raceOf(answers)).toEqual(races);
  expect(answers.hmdaRaceDesignations).toContainEqual(known.hmdaRaceDesignations![0]);
  for (const values of [["HispanicOrLatino", "HispanicOrLatino/Cuban"], ["refused"], []])
    expect(ethnicityOf(ethnicityAnswers(values))).toEqual(values);
  for (const values of [["Female"], ["Female", "Male"], ["refused"], []])
    expect(sexOf(sexAnswers(values))).toEqual(values);
});
