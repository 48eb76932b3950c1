/**
 * A setting that the environment must hold, given by the start script or by the administrator who runs the service
 * alone.
 */
export function setting(name: string): string {
  return process.env[name] || refuse(`${name} is not set. docs/server.md names all that a service needs.`);
}

/** The same for an address, as `https://velto.company.example`. */
export function addressSetting(name: string): string {
  const value = setting(name);
  const url = URL.canParse(value) ? new URL(value) : undefined;
  if (url?.protocol === "https:" || url?.protocol === "http:") return url.origin;
  return refuse(`${name} is no address that begins with https://: ${value}`);
}

function refuse(message: string): never {
  console.error(message);
  process.exit(1);
}
