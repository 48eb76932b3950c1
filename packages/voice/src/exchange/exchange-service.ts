/*
 * Binds one exchange address to both ways of using it, so callers pass only token and settings.
 */
import type { PhoneService } from "../devices/surface";
import { EchoTest } from "./echo-test";
import { ExchangeDevice } from "./exchange-device";

export const exchangeService = (address: string): PhoneService => ({
  createDevice: (token, settings) => new ExchangeDevice(address, token, settings),
  runPreflight: (token) => new EchoTest(address, token),
});
