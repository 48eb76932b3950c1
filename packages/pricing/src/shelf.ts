import type { PricingFact } from "@velto/definitions/pricing-inputs";
import type { ScenarioSource } from "@velto/loan/scenarios/types";
import type { Agreement } from "./agreed-compensation";
import type { InternalProductAssertions } from "./internal-products";
import type { LoanType } from "./loan-type";
import type { MarginRule } from "./margin";
import type { PriceAdjustment } from "./price-adjustments";

export interface RateOffer {
  lockDays: number;
  ratePercent: number;
  costPoints: number;
}

export interface SheetPrices {
  offers: readonly RateOffer[];
  adjustments: readonly PriceAdjustment[];
  /** Buyers of a first home who earn no more than the area's median owe none of them. */
  hasWaiver?: boolean;
  /** The investor's sheet lists no adjustments, so they aren't in the price. */
  isBare: boolean;
  /** Since when the investor's sheet holds. */
  effectiveAt: number;
}

/** The products and prices that the company can sell today. */
export interface Shelf {
  /** NMLS ids of the investors that the organisation works with. */
  investors: ReadonlySet<string>;
  /** Today's prices, by investor product. */
  prices: ReadonlyMap<string, SheetPrices>;
  marginRules: readonly MarginRule[];
  /** Agreements in force on what investors pay for loans. */
  agreements: readonly Agreement[];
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
  /** The product that the scenario has. */
  chosenId?: string;
  periodDays: number;
  teamIdentifier: string;
  shelf: Shelf;
}
