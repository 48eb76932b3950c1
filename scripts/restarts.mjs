import { setTimeout as pause } from "node:timers/promises";

export const names = {
  deployment: "The backend",
  web: "The sign-in service",
  exchange: "The telephone exchange",
  main: "The desktop program",
};
const MOST = 3;
const MINUTE = 60_000;

/**
 * Decides whether a program that ended by itself is started again. Open windows reconnect and keep what was typed; a
 * program that ends again and again has a fault that no restart mends.
 */
export function makeRestarts(say = console.error) {
  const ends = new Map();
  return async (service) => {
    const recent = (ends.get(service) ?? []).filter((time) => time > Date.now() - MINUTE);
    ends.set(service, [...recent, Date.now()]);
    const name = names[service];
    if (recent.length >= MOST) {
      say(`${name} ended ${recent.length + 1} times within a minute, so Velto stops. Start it again with npm start.`);
      return false;
    }
    say(`${name} ended unexpectedly. Starting it again.`);
    await pause(200 * recent.length);
    return true;
  };
}
