const LENDERS = [
  { name: "United Wholesale Mortgage", nmlsId: "3038", domain: "uwm.com" },
  { name: "Rocket Pro", nmlsId: "3030", domain: "rocketpro.com" },
  { name: "Pennymac", nmlsId: "35953", domain: "pennymac.com" },
  { name: "New Rez", nmlsId: "3013", domain: "newrez.com" },
  { name: "Kind Lending", nmlsId: "3925", domain: "kindlending.com" },
  { name: "Flagstar", nmlsId: "417490", domain: "flagstar.com" },
  { name: "Equity Prime Mortgage", nmlsId: "21116", domain: "epm.net" },
  { name: "Freedom Mortgage", nmlsId: "2767", domain: "freedommortgage.com" },
  { name: "Union Home Mortgage", nmlsId: "2229", domain: "uhm.com" },
  { name: "Paramount Residential Mortgage", nmlsId: "75243", domain: "prmg.net" },
] as const;

/** The wholesale lenders that a brokerage may work with. Every list of them keeps this order. */
export const WHOLESALE_LENDERS = LENDERS.map((lender) => ({
  ...lender,
  /** Brokers sign in from the lender's own site. */
  portalUrl: lender.domain,
  /** How its rate sheets can be had. */
  supportedAcquisitionMethods: ["portal_agent"],
}));

/** The lenders as the settings' catalogue shows them. */
export const INVESTOR_DEFINITIONS = WHOLESALE_LENDERS.map(({ name, nmlsId, domain }) => ({
  title: name,
  description: `NMLS #${nmlsId}`,
  domain,
  nmlsId,
}));
export type InvestorDefinition = (typeof INVESTOR_DEFINITIONS)[number];
