import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BUSINESS, openTelephoneCompany } from "../lib/telephoneCompany.support";
import { phoneNumbersPartner } from "./phoneNumbers";
import { type RegistrationRequest, registrationsPartner } from "./registrations";

let company: ReturnType<typeof openTelephoneCompany>;
beforeEach(() => void (company = openTelephoneCompany()));
afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

const made = (name: string) => company.rows.get(name) ?? [];

test("a number is rented once for its owner, and not at all when others have it", async () => {
  const partner = phoneNumbersPartner();
  const first = await partner.rent("+16145550150", "ours");
  expect(await partner.rent("+16145550150", "ours")).toEqual(first);
  expect(await partner.rent("+16145550150", "theirs")).toBeNull();
  expect(await partner.findRented("+16145550150", "ours")).toEqual(first);
  company.numbersOfOthers.add("+16145550151");
  expect(await partner.rent("+16145550151", "ours")).toBeNull();
  expect(made("IncomingPhoneNumbers")).toHaveLength(1);
  expect(made("IncomingPhoneNumbers")[0]!["voice_url"]).toMatch(/\/twilio\/arrive$/);
});

test("a second registration changes what is there; a refused brand and campaign are handed in again", async () => {
  const partner = registrationsPartner();
  const request: RegistrationRequest = {
    id: "run:business",
    business: BUSINESS,
    known: {},
    numberId: "PN1",
    corrections: 0,
    retries: 0,
  };
  expect(await partner.register("business", { ...request, business: { ...BUSINESS, ein: "12" } })).toMatchObject({
    status: "FAILED",
    issues: [{ code: 22_217, label: "EIN", message: "The Business Registration Number is not valid." }],
  });
  const { sid: business } = await partner.register("business", request);
  const corrected = {
    ...request,
    business: { ...BUSINESS, businessName: "Osprey Hollow LLC", street: "120 Quarry Lane" },
  };
  expect((await partner.register("business", corrected)).sid).toBe(business);
  const profile = made("EndUsers").filter(({ type }) => type === "customer_profile_business_information");
  expect(profile.map(({ attributes }) => attributes)).toEqual([expect.stringContaining("Osprey Hollow LLC")]);
  const address = made("Addresses").find(({ street }) => street === "120 Quarry Lane")!.sid;
  expect(made("SupportingDocuments").map(({ attributes }) => attributes)).toEqual([expect.stringContaining(address)]);

  const forBrand = { ...corrected, id: "run:brand", known: { business } };
  const { sid: brand } = await partner.register("brand", forBrand);
  const [registered] = made("a2p/BrandRegistrations");
  Object.assign(registered!, { status: "FAILED", failure_reason: "The EIN is unknown." });
  expect(await partner.review("brand", { ...forBrand, known: { business, brand } })).toMatchObject({
    status: "FAILED",
    issues: [{ message: "The EIN is unknown." }],
  });
  await partner.register("brand", forBrand);
  expect(made("a2p/BrandRegistrations")).toHaveLength(1);

  Object.assign(registered!, { status: "APPROVED" });

  const forCampaign = { ...corrected, id: "run:campaign", known: { business, brand } };
  const { sid: service } = await partner.register("campaign", forCampaign);
  expect((await partner.register("campaign", forCampaign)).sid).toBe(service);
  const campaigns = made(`Services/${service}/Compliance/Usa2p`);
  Object.assign(campaigns[0]!, { campaign_status: "FAILED" });
  const known = { business, brand, campaign: service };
  expect(await partner.review("campaign", { ...forCampaign, known })).toMatchObject({
    status: "FAILED",
    issues: [{ label: "Campaign" }],
  });
  const renamed = { ...forCampaign, business: { ...forCampaign.business, businessName: "Osprey Hollow Inc" } };
  expect(await partner.register("campaign", renamed)).toEqual({ sid: service, status: "PENDING" });
  expect(campaigns.map(({ description }) => description)).toEqual([expect.stringContaining("Osprey Hollow Inc")]);
});
