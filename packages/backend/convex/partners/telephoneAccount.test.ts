import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { EMPTY_BUSINESS } from "../lib/calls/onboarding";
import { phoneNumbersPartner } from "./phoneNumbers";
import { type RegistrationRequest, registrationsPartner } from "./registrations";

type Row = Record<string, string>;

/** Keeps what is posted, as the company does, by address. */
let rows: Map<string, Row[]>;
let numbersOfOthers: Set<string>;

const stored = (name: string) =>
  name
    .replace("A2P", "A2p")
    .replaceAll(/(?<=[a-z0-9])(?=[A-Z])/g, "_")
    .toLowerCase();
const COLLECTION = "results data services compliance incoming_phone_numbers phone_numbers".split(" ");

function answer(address: string, method: string, body?: URLSearchParams): Response {
  const url = new URL(address);
  const path = `${url.host}${url.pathname}`.replace(/\.json$/, "");
  const [, parent = "", sid = ""] = /^(.*)\/([A-Z]{2}\d+)$/.exec(path) ?? [];
  const row = rows.get(parent)?.find((each) => each["sid"] === sid);
  const fields = Object.fromEntries([...(body ?? [])].map(([name, value]) => [stored(name), value]));
  if (method === "GET" && row) return Response.json(row);
  if (method === "GET") {
    const wanted = [...url.searchParams].filter(([name]) => name !== "PageSize");
    const found = (rows.get(path) ?? []).filter((each) =>
      wanted.every(([name, value]) => each[stored(name)] === value),
    );
    return Response.json(Object.fromEntries(COLLECTION.map((name) => [name, found])));
  }
  if (row) return Response.json(Object.assign(row, fields));
  if (numbersOfOthers.has(fields["phone_number"] ?? "")) {
    return Response.json({ code: 21_422, message: "Not available" }, { status: 400 });
  }
  const count = [...rows.values()].flat().length;
  const made = { status: "PENDING", ...fields, sid: `${path.endsWith("EndUsers") ? "IT" : "XX"}${count}` };
  rows.set(path, [...(rows.get(path) ?? []), made]);
  return Response.json(made);
}

beforeEach(() => {
  rows = new Map();
  numbersOfOthers = new Set();
  vi.stubEnv("TELEPHONY_ADDRESS", "https://api.company.example");
  vi.stubEnv("TELEPHONY_KEY", "account:secret");
  vi.stubGlobal("fetch", async (url: string, { method, body }: { method: string; body?: URLSearchParams }) =>
    answer(url, method, body),
  );
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

const made = (end: string) => [...rows].filter(([path]) => path.endsWith(end)).flatMap(([, list]) => list);

test("a number is rented once for its owner, and not at all when others have it", async () => {
  const partner = phoneNumbersPartner();
  const first = await partner.rent("+16145550150", "ours");
  expect(await partner.rent("+16145550150", "ours")).toEqual(first);
  expect(await partner.rent("+16145550150", "theirs")).toBeNull();
  expect(await partner.findRented("+16145550150", "ours")).toEqual(first);
  numbersOfOthers.add("+16145550151");
  expect(await partner.rent("+16145550151", "ours")).toBeNull();
  expect(made("/IncomingPhoneNumbers")).toHaveLength(1);
  expect(made("/IncomingPhoneNumbers")[0]!["voice_url"]).toMatch(/\/twilio\/arrive$/);
});

test("whoever registers again changes what is there; a refused brand and campaign are handed in again", async () => {
  const { trust, messaging } = { trust: "trusthub.company.example/v1", messaging: "messaging.company.example/v1" };
  const own = { sid: "BU1", policy_sid: "RN6433641899984f951173ef1738c3bdd0", status: "twilio-approved" };
  rows.set(`${trust}/CustomerProfiles`, [own]);
  const partner = registrationsPartner();
  const request: RegistrationRequest = {
    id: "run:business",
    business: { ...EMPTY_BUSINESS, businessName: "Osprey Hollow" },
    known: {},
    numberId: "PN1",
    corrections: 0,
    retries: 0,
  };
  const { sid: business } = await partner.register("business", request);
  const corrected = { ...request, business: { ...request.business, businessName: "Osprey Hollow LLC" } };
  expect((await partner.register("business", corrected)).sid).toBe(business);
  const profile = made("/EndUsers").filter(({ type }) => type === "customer_profile_business_information");
  expect(profile.map(({ attributes }) => attributes)).toEqual([expect.stringContaining("Osprey Hollow LLC")]);

  const forBrand = { ...corrected, id: "run:brand", known: { business } };
  const { sid: brand } = await partner.register("brand", forBrand);
  const [registered] = rows.get(`${messaging}/a2p/BrandRegistrations`)!;
  Object.assign(registered!, { status: "FAILED", failure_reason: "The EIN is unknown." });
  expect(await partner.review("brand", { ...forBrand, known: { business, brand } })).toMatchObject({
    status: "FAILED",
    issues: [{ message: "The EIN is unknown." }],
  });
  await partner.register("brand", forBrand);
  expect(rows.get(`${messaging}/a2p/BrandRegistrations`)).toHaveLength(1);

  const forCampaign = { ...corrected, id: "run:campaign", known: { business, brand } };
  const { sid: service } = await partner.register("campaign", forCampaign);
  expect((await partner.register("campaign", forCampaign)).sid).toBe(service);
  const campaigns = rows.get(`${messaging}/Services/${service}/Compliance/Usa2p`)!;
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
