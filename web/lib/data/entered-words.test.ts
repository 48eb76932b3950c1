import { expect, test } from "vitest";
import { enteredWords } from "./entered-words";

test.each<[changed: object, words: string, seen?: Record<string, unknown>]>([
  [{ debtId: "k57", update: { monthlyPaymentAmountCents: 41_237 } }, "$412.37"],
  [{ personId: "k57", update: { birthDate: "1985-01-02", isVeteran: true, email: null } }, "01/02/1985"],
  [{ assetId: "k57", update: { type: "SavingsAccount", holderName: "first mutual" } }, "Savings Account, first mutual"],
  [{ borrowerIds: ["k57"], update: { address: { city: "Salem", state: "OR" } } }, "Salem, OR"],
  [{ update: { taxpayerIdentifier: { type: "SSN", value: "123-45-6789" } } }, ""],
  [
    { personId: "k57", residence: { residencyType: "Current", address: { line1: "1 Elm Street", city: "Salem" } } },
    "1 Elm Street",
    { residence: null, residencyType: "Current", address: { line1: "1 Elm Stree", city: "Salem" } },
  ],
])("tells what somebody has entered of %j", (changed, words, seen) => {
  expect(enteredWords(changed, seen)).toBe(words);
});
