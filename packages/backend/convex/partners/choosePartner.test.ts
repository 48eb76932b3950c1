import { afterEach, expect, test, vi } from "vitest";
import { propertyTaxPartner } from "./propertyTax";

const modules = import.meta.glob<Record<string, unknown>>(["./*.ts", "!./*.test.ts"], { eager: true });

afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

/** An object with something to call. */
const isPartner = (value: unknown) =>
  typeof value === "object" && value !== null && Object.values(value).some((member) => typeof member === "function");

test("no partner is played outside of the sandbox", () => {
  vi.stubEnv("SANDBOX", "");
  const outcome = (choose: unknown): string => {
    // Whoever needs arguments chooses nobody.
    if (typeof choose !== "function" || choose.length > 0) return "no choice";
    try {
      return isPartner((choose as () => unknown)()) ? "is played: choose with choosePartner" : "no choice";
    } catch (error) {
      return String((error as { data?: unknown }).data);
    }
  };
  const outcomes = Object.values(modules).flatMap((exported) =>
    Object.entries(exported).map(([name, value]) => `${name}: ${outcome(value)}`),
  );
  expect(outcomes.filter((each) => each.includes("is played"))).toEqual([]);
  expect(outcomes).toContain("propertyTaxPartner: No property tax service is connected.");
});

test("the real partner is asked once its address is set, in the sandbox too", async () => {
  vi.stubEnv("SANDBOX", "1");
  vi.stubEnv("PROPERTY_TAX_ADDRESS", "https://taxes.example/look-up");
  vi.stubEnv("PROPERTY_TAX_KEY", "secret");
  const property = { streetAddress: "1 Main St", city: "Town", state: "oh", zip: "43215", value: 40_000_000 };
  const ask = (answer: Response) => {
    vi.stubGlobal("fetch", async (address: string, { headers, body }: { headers: object; body: string }) => {
      expect([address, headers, JSON.parse(body)]).toMatchObject([
        "https://taxes.example/look-up",
        { authorization: "Bearer secret" },
        property,
      ]);
      return answer;
    });
    return propertyTaxPartner().findYearlyTax(property);
  };
  expect(await ask(Response.json({ amountCents: 512_300 }))).toEqual({ amountCents: 512_300 });
  expect(await ask(new Response(null, { status: 404 }))).toBe("unavailable");
  await expect(ask(Response.json({ amountCents: "lots" }))).rejects.toThrow("isn't a sum");
  await expect(ask(new Response(null, { status: 503 }))).rejects.toThrow("503");
});
