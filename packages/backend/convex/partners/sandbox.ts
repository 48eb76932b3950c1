// Every partner has one module in this folder: its interface, a client that speaks to the partner once its credentials
// are set, and a stand-in whose answers depend on the data it gets, so that every state of every screen can be reached
// by hand. All stand-ins follow the switches below.

/** Whether events of partners and other people may be raised by hand. */
export function isSandbox(): boolean {
  return process.env.SANDBOX === "1";
}

/** Stand-ins answer after one to three seconds, as partners do; at once when `SANDBOX_DELAY` is 0. */
export function sandboxDelay(): number {
  return process.env.SANDBOX_DELAY === "0" ? 0 : 1000 + Math.floor(Math.random() * 2000);
}
