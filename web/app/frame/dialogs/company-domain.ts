/** At least one label and a top-level domain of letters, 253 characters at most. */
export const companyDomainPattern = /^(?=.{1,253}$)(?:[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?\.)+[a-z]{2,63}$/;
