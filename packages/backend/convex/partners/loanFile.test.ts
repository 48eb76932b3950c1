import { expect, test } from "vitest";
import { judgeLoanFile, playedLoanFile } from "./loanFile";

const application = playedLoanFile("4418")!;
const without = (name: string) => application.replace(new RegExp(`<(${name})>.*</\\1>`), "");

test.each([
  [
    "an element of our own",
    application.replace("<CityName>", "<Town>here</Town>$&"),
    "Town isn't part of the standard.",
  ],
  ["another order", application.replace(/(<CityName>.*?<\/CityName>)(\s*)(<\w+>.*?<\/\w+>)/, "$3$2$1"), "wrong place"],
  ["a word of our own", application.replace(">SavingsAccount<", ">PiggyBank<"), "AssetType has an unknown value."],
  ["a link to nobody", application.replace('to="BORROWER_1"', 'to="BORROWER_2"'), "Nothing is labelled BORROWER_2."],
  ["no version", without("AboutVersionIdentifier"), "The version of the format is missing."],
  [
    "an account of nobody",
    application.replace(/<RELATIONSHIP .*ASSET_Is.*/, ""),
    "The owner of an account is missing.",
  ],
  ["no rate", without("NoteRatePercent"), "Terms: rate is missing."],
])("the agencies refuse a file with %s", (_, xml, fault) => {
  const complaints = (file: string) => Object.values(judgeLoanFile(file)).slice(1).flat().join(" ");
  expect(complaints(application)).not.toContain(fault);
  expect(complaints(xml)).toContain(fault);
});
