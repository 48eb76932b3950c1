import type { PricingFact } from "@velto/definitions/pricing-inputs";
import type { ScenarioSource } from "@velto/loan/scenarios/types";
import type { InternalProductAssertions } from "./internal-products";
import type { LoanType } from "./loan-type";
import type { MarginRule } from "./margin";

export interface RateOffer {
  lockDays: number;
  ratePercent: number;
  costPoints: number;
}

/** What the house can sell today. */
export interface Shelf {
  /** NMLS ids of the investors that the organisation works with. */
  investors: ReadonlySet<string>;
  /** The newest offers by investor product. */
  offers: ReadonlyMap<string, readonly RateOffer[]>;
  marginRules: readonly MarginRule[];
}

export interface ShelfProduct {
  id: string;
  name: string;
  investorProductIds: readonly string[];
  assertions: InternalProductAssertions;
}

export interface Requirement {
  key: PricingFact | "pricingPeriodDays";
  label: string;
}

export interface PricingRequest {
  source: ScenarioSource;
  /** The loan type that the scenario has. */
  own: LoanType;
  periodDays: number;
  shelf: Shelf;
}
