import { expect, test } from "vitest";
import { type AddressText, isOtherHome, isOtherHouse, isSameAddress } from "./same-address";

const home: AddressText = { street: "175 13th Street", city: "Washington", zip: "20013" };

test.each<[AddressText, boolean]>([
  [{ ...home, street: "175 13th St" }, true],
  [{ ...home, street: "175 13TH ST.", unit: "4" }, true],
  [{ street: "175 13th St", city: "Capitol Hill", zip: "20013-0001" }, true],
  [{ ...home, street: "175 14th Street" }, false],
  [{ ...home, street: "1175 13th Street" }, false],
  [{ ...home, city: "Baltimore", zip: "21201" }, false],
  [{}, false],
])("an address against %o", (other, expected) => {
  expect(isSameAddress(home, other)).toBe(expected);
  expect(isSameAddress(other, home)).toBe(expected);
});

test.each([
  ["12 N Main Blvd", "12 North Main Boulevard", true],
  ["12 Main St Apt 4", "12 Main Street #4", true],
  ["12 Main St Apt 4", "12 Main Street #5", false],
  ["12 Oak Ln", "12 Oak Lane", true],
  ["12 Oak Dr", "12 Elm Drive", false],
])("%s and %s", (street, other, expected) => {
  expect(isSameAddress({ street }, { street: other })).toBe(expected);
});

const heron: AddressText = { street: "1173 Heron Ct", city: "Columbus", state: "oh", zip: "43215" };

test.each<[AddressText, boolean]>([
  [{ street: "1173 Heron Court" }, false],
  [{ street: "1173 N. Heron Ct" }, false],
  [{ street: "1173 HERRON CT ", city: "Bexley" }, false],
  [{ street: "1173 Hreon Ct" }, false],
  [{ street: "1173 Haron Ct" }, false],
  [{ street: "" }, false],
  [{ zip: "43215-0001" }, false],
  [{ street: "1174 Heron Ct" }, true],
  [{ street: "1173 Oak Ln" }, true],
  [{ zip: "43085" }, true],
  [{ state: "tx" }, true],
])("another house than 1173 Heron Ct: %o", (change, expected) => {
  expect(isOtherHouse(heron, { ...heron, ...change })).toBe(expected);
});

test("two sides of a town have houses of one number", () => {
  expect(isOtherHouse({ street: "12 N High St" }, { street: "12 South High St" })).toBe(true);
  expect(isOtherHouse({ street: "12 N High St" }, { street: "12 North High St" })).toBe(false);
  expect(isOtherHouse({ street: "12 5th St" }, { street: "12 6th St" })).toBe(true);
  expect(isOtherHouse({ street: "12 Elm St" }, { street: "12 Elk St" })).toBe(true);
});

test.each([
  ["12 Main St Apt 4", { street: "12 Main Street", unit: "5" }, true],
  ["12 Main St Apt 4", { street: "12 Main St #4" }, false],
  ["12 Main St Apt 4-B", { street: "12 Main St", unit: "4B" }, false],
  ["12 Main St Apt 4-B", { street: "12 Main St", unit: "Unit 4C" }, true],
  ["12 Main St", { street: "12 Main St", unit: "4" }, false],
])("another home than %s: %o", (street, other, expected) => {
  expect(isOtherHome({ street }, other)).toBe(expected);
});
