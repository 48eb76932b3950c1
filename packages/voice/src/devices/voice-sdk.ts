import { Context, Effect, Layer } from "effect";
import { exchangeAddress } from "../exchange/token";
import { DeviceError, PreflightError } from "../state/errors";
import type { DeviceSettings, PhoneDevice, PhoneService, PreflightTest } from "./surface";

/** The only place that knows which telephone services exist. */
export class VoiceSdk extends Context.Service<
  VoiceSdk,
  {
    readonly create: (
      deviceId: string,
      token: string,
      settings: DeviceSettings,
    ) => Effect.Effect<PhoneDevice, DeviceError>;
    readonly runPreflight: (token: string) => Effect.Effect<PreflightTest, PreflightError>;
  }
>()("@velto/voice/devices/VoiceSdk") {
  static readonly layer = Layer.succeed(VoiceSdk, {
    create: (deviceId, token, settings) =>
      Effect.tryPromise({
        try: async () => (await serviceOf(token)).createDevice(token, settings),
        catch: (cause) => new DeviceError({ message: "Unable to create a voice device.", deviceId, cause }),
      }),
    runPreflight: (token) =>
      Effect.tryPromise({
        try: async () => (await serviceOf(token)).runPreflight(token),
        catch: (cause) => new PreflightError({ message: "Unable to start Rididarazo.", cause }),
      }),
  });
}

/**
 * A token of the exchange contains its address; any other token is the provider's, whose package is large and loaded
 * only then.
 */
async function serviceOf(token: string): Promise<PhoneService> {
  const address = exchangeAddress(token);
  if (address === undefined) return (await import("./provider")).provider;
  return (await import("../exchange/exchange-service")).exchangeService(address);
}
