import { expect, test } from "vitest";
import { enteredWords } from "./entered-words";

test.each<[object, string]>([
  [{ debtId: "k57", update: { monthlyPaymentAmountCents: 41_237 } }, "$412.37"],
  [{ personId: "k57", update: { birthDate: "1985-01-02", isVeteran: true, email: null } }, "01/02/1985"],
  [{ update: { address: { city: "Salem", state: "OR" } } }, "Salem, OR"],
  [{ update: { taxpayerIdentifier: { type: "SSN", value: "123-45-6789" } } }, ""],
])("tells what %j would have stored", (changed, words) => {
  expect(enteredWords(changed)).toBe(words);
});
