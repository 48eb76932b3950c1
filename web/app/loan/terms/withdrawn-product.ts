import type { ProductOption } from "../summary/product-combobox";
import type { Pricing } from "./scenario-caches";

/** A product that is offered no longer, as the loans that keep it still have to know it: with what its prices need. */
export function withdrawnProduct(id: string, market: Pricing["market"]): ProductOption {
  const { productName = "", rates, status, missingFields, ineligibilityReasons, unavailableReasons = [] } = market;
  const needsSetup = status === "needsInformation";
  return {
    id,
    name: productName,
    group: ineligibilityReasons ? "ineligible" : "eligible",
    hasRates: rates.length > 0,
    needsSetup,
    reasons: ineligibilityReasons ?? unavailableReasons,
    setupRequirements: needsSetup ? missingFields : [],
  };
}
