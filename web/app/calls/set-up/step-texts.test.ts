import { businessDetailsSchema } from "@velto/definitions/business-details";
import { expect, test } from "vitest";
import { editedBusiness, websiteAddress } from "./business-texts";
import { stepLabel, visibleSteps } from "./step-texts";

test.each([
  ["Buy phone number", "success", "Bought phone number"],
  ["Register brand", "pending", "Registering brand"],
  ["register brand", "failed", "Register brand"],
  ["Set up calls", "success", "Set up calls"],
  ["xyzzy the line", "success", "xyzzy the line"],
] as const)("%s, %s: %s", (name, status, label) => {
  expect(stepLabel({ name, status })).toBe(label);
});

test("each step shows once, as it was last, the latest on top", () => {
  const step = (id: string, name: string) => ({ id, name, status: "success" as const });
  const steps = [step("1", "Register brand"), step("2", "Buy number"), step("3", "a:b"), step("4", "Register brand")];
  expect(visibleSteps(steps).map(({ id }) => id)).toEqual(["4", "2"]);
});

const DETAILS = {
  businessName: " Osprey Hollow ",
  businessType: "Partnership",
  callerName: "Osprey",
  city: "Columbus",
  companyType: "private",
  dailyCallVolume: 20,
  ein: "00-9900417",
  email: "nora@osprey.example",
  employeeCount: 4,
  firstName: "Nora",
  jobPosition: "CEO",
  lastName: "Castellan",
  phone: "+16145550101",
  postalCode: "43215",
  region: "OH",
  stockExchange: "",
  stockTicker: "",
  street: "118 Quarry Lane",
  streetSecondary: "",
  title: "Owner",
  website: "https://osprey.example",
  privacyPolicy: "https://osprey.example/privacy",
  terms: "https://osprey.example/terms",
} as const;

test.each([
  [{ ein: "00990041" }, "Enter a nine-digit EIN"],
  [{ callerName: "1st Osprey" }, "Use 1–15 characters, starting with a letter"],
  [{ website: "http://osprey.example" }, "Use an HTTPS website"],
  [{ phone: "+11145550101" }, "Use +1 followed by your ten-digit number"],
  [{ postalCode: "4321" }, "Enter a US ZIP code"],
  [{ region: "oh" }, "Use a two-letter US state code"],
  [
    { companyType: "public" as const, stockExchange: "  ", stockTicker: "OSP" },
    "Public companies need a stock exchange and ticker",
  ],
  [{ employeeCount: 0, companyType: "public" as const }, "Enter the number of employees"],
  [{ city: " " }, "Enter the city"],
  [{ website: "https://osprey hollow" }, "Enter the address of the website"],
])("details with %j are refused: %s", (change, message) => {
  expect(businessDetailsSchema.safeParse({ ...DETAILS, ...change }).error?.issues[0]?.message).toEqual(message);
});

test("details are cleaned on their way in and out", () => {
  const edited = editedBusiness({
    ...DETAILS,
    region: "oh",
    phone: "(614) 555-0101",
    website: "HTTP://osprey.example",
  });
  expect(businessDetailsSchema.parse(edited)).toEqual({ ...DETAILS, businessName: "Osprey Hollow", ein: "009900417" });
  expect(websiteAddress("  https://")).toBe("");
});
