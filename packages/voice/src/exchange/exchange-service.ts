import type { PhoneService } from "../devices/surface";
export const exchangeService = (address: string): PhoneService => {
  throw new Error(address);
};
