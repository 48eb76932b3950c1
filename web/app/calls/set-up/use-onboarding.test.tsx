import type { BusinessDetails } from "@velto/definitions/business-details";
import { expect, test } from "vitest";
import { renderHook } from "vitest-browser-react";
import { useTypedBusiness } from "./use-onboarding";

const stored = {
  businessName: "Osprey",
  city: "Columbus",
  ein: "",
  phone: "",
  region: "OH",
  website: "",
  privacyPolicy: "",
  terms: "",
};

test("typed details stay when the page is left, and the others follow what a colleague has sent", async () => {
  const open = (change: Partial<BusinessDetails> = {}) =>
    renderHook(() => useTypedBusiness("run", { ...stored, ...change } as BusinessDetails));
  const first = await open();
  const { business, change } = first.result.current;
  await first.act(() => change({ ...business, city: "Dayton" }));
  await first.unmount();
  const second = await open({ businessName: "Osprey Hollow", city: "Akron" });
  expect(second.result.current.business).toMatchObject({ businessName: "Osprey Hollow", city: "Dayton" });
  await second.act(() => second.result.current.forget());
  expect(second.result.current.business.city).toBe("Akron");
});
