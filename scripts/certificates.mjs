import { existsSync } from "node:fs";

/** The system knows a company's own certificates; Node looks there only when it is told to. */
export const systemCertificates = (() => {
  const option = "--use-system-ca";
  if (process.allowedNodeEnvironmentFlags.has(option)) return { options: [option], settings: {} };
  const files = ["/etc/ssl/certs/ca-certificates.crt", "/etc/pki/tls/certs/ca-bundle.crt", "/etc/ssl/ca-bundle.pem"];
  const file = files.find(existsSync);
  return { options: [], settings: file ? { NODE_EXTRA_CA_CERTS: file } : {} };
})();
