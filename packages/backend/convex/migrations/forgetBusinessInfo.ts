import { changeRows } from "./migration";

/** What was to be told of a company once; nothing wrote it but the examples, and the settings have it now. */
export const forgetBusinessInfo = changeRows("organizations", ({ businessInfo, companyDomain }) =>
  businessInfo === undefined && companyDomain === undefined
    ? null
    : { businessInfo: undefined, companyDomain: undefined },
);
