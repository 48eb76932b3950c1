// Logins for development come from the environment of the deployment; there are none by default.

/** The system login of Loan Product Advisor with its test accounts, or null where organisations type their own. */
export function lpaEnvironment() {
  const {
    LPA_USERNAME: username = "",
    LPA_PASSWORD: password = "",
    LPA_SELLER_NUMBER: sellerNumber,
    LPA_TPO_NUMBER: tpoNumber,
  } = process.env;
  if (!username && !password) return null;
  const isComplete = Boolean(username && password);
  return {
    username,
    password,
    sellerNumber,
    tpoNumber,
    sellerReady: isComplete && Boolean(sellerNumber),
    tpoReady: isComplete && Boolean(tpoNumber),
  };
}

/** One login at every credit agency, or null where organisations and members have their own. */
export function creditEnvironment(): { username: string; password: string } | null {
  const { CREDIT_USERNAME: username = "", CREDIT_PASSWORD: password = "" } = process.env;
  return username || password ? { username, password } : null;
}
