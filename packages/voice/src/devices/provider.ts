import { Device } from "@twilio/voice-sdk";
import type { PhoneService } from "./surface";

export const provider: PhoneService = {
  createDevice: (token, settings) => new Device(token, settings as Device.Options),
  runPreflight: (token) => Device.runPreflight(token),
};
