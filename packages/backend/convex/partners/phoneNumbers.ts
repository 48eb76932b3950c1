import { NOT_ORDERED } from "@velto/voice/exchange/reports";
import { choosePartner, type PartnerAccess } from "./choosePartner";
import { exchangeCommand } from "./telephony";
import { callback, report } from "./twilio";
import { CompanyRefusal, twilioAccount } from "./twilioAccount";

export type NumberType = "local" | "tollFree";

export interface AvailableNumber {
  phoneNumber: string;
  locality?: string;
  region?: string;
  numberType: NumberType;
}

/** Rents numbers. */
export interface PhoneNumbersPartner {
  /** `digits` are an area code, part of a number, or empty. Some of the results may be rented already. */
  find(digits: string, type: NumberType): Promise<AvailableNumber[]>;
  /**
   * Rents a number once for each owner: a repeat gets the same id and costs nothing. Null when another customer was
   * faster.
   */
  rent(phoneNumber: string, owner: string): Promise<{ providerId: string } | null>;
  /** Looks up a purchase whose answer got lost. Never rents. */
  findRented(phoneNumber: string, owner: string): Promise<{ providerId: string } | null>;
  /** Has the company report calls and texts of the number to this program. */
  setUp(providerId: string): Promise<void>;
  /** Lets the number text under a registered campaign. */
  joinCampaign(providerId: string, serviceId: string, otherServiceId?: string): Promise<void>;
  /** Whether carriers accept texts of a toll-free number. Its verification is requested at the telephone company. */
  isVerifiedToText(providerId: string): Promise<boolean>;
  giveBack(providerId: string): Promise<void>;
}

const FOUND_AT_ONCE = "20";
/** The company's code for a number that another customer has. */
const NOT_AVAILABLE = 21_422;

const client = (access: PartnerAccess): PhoneNumbersPartner => {
  interface Rented {
    sid: string;
    friendly_name: string;
  }
  const rentedBy = async (owner: string, phoneNumber: string) => {
    const query = new URLSearchParams({ PhoneNumber: phoneNumber }).toString();
    const found = await twilioAccount(access).get<{ incoming_phone_numbers: Rented[] }>(
      `IncomingPhoneNumbers.json?${query}`,
    );
    const rented = found.incoming_phone_numbers[0];
    return rented && { providerId: rented.sid, isOurs: rented.friendly_name === owner };
  };
  const reports = () => ({
    VoiceUrl: callback("arrive"),
    StatusCallback: report("ended"),
    SmsUrl: report("incoming-text"),
    SmsFallbackUrl: report("incoming-text"),
  });
  const numberPath = (providerId: string) => `IncomingPhoneNumbers/${encodeURIComponent(providerId)}.json`;
  return {
    async find(digits, type) {
      const query = new URLSearchParams({ VoiceEnabled: "true", PageSize: FOUND_AT_ONCE });
      if (type === "local") query.set("SmsEnabled", "true");
      if (digits) query.set(digits.length === 3 && type === "local" ? "AreaCode" : "Contains", digits);
      const kind = type === "local" ? "Local" : "TollFree";
      const { available_phone_numbers: found } = await twilioAccount(access).get<{
        available_phone_numbers: { phone_number: string; locality: string | null; region: string | null }[];
      }>(`AvailablePhoneNumbers/US/${kind}.json?${query.toString()}`);
      return found.map(({ phone_number: phoneNumber, locality, region }) => ({
        phoneNumber,
        numberType: type,
        ...(locality && { locality }),
        ...(region && { region }),
      }));
    },
    async rent(phoneNumber, owner) {
      const known = await rentedBy(owner, phoneNumber);
      if (known) return known.isOurs ? { providerId: known.providerId } : null;
      try {
        const { sid } = await twilioAccount(access).post<Rented>("IncomingPhoneNumbers.json", {
          PhoneNumber: phoneNumber,
          FriendlyName: owner,
          ...reports(),
        });
        return { providerId: sid };
      } catch (error) {
        if (!(error instanceof CompanyRefusal)) throw error;
        // An earlier try of ours may have rented it.
        const rented = await rentedBy(owner, phoneNumber);
        if (rented?.isOurs) return { providerId: rented.providerId };
        if (rented || error.code === NOT_AVAILABLE) return null;
        throw error;
      }
    },
    async findRented(phoneNumber, owner) {
      const rented = await rentedBy(owner, phoneNumber);
      return rented?.isOurs ? { providerId: rented.providerId } : null;
    },
    async setUp(providerId) {
      await twilioAccount(access).post(numberPath(providerId), reports());
    },
    async joinCampaign(providerId, serviceId, otherServiceId) {
      const { messaging } = twilioAccount(access);
      const numbers = (service: string) => `Services/${encodeURIComponent(service)}/PhoneNumbers`;
      const quietly = (wish: Promise<unknown>) =>
        wish.catch((error: unknown) => {
          // The number wasn't in the other service, or is in this one already.
          if (!(error instanceof CompanyRefusal)) throw error;
        });
      if (otherServiceId)
        await quietly(messaging.remove(`${numbers(otherServiceId)}/${encodeURIComponent(providerId)}`));
      await quietly(messaging.post(numbers(serviceId), { PhoneNumberSid: providerId }));
      const { phone_numbers: joined } = await messaging.get<{ phone_numbers: { sid: string }[] }>(
        `${numbers(serviceId)}?PageSize=1000`,
      );
      if (!joined.some(({ sid }) => sid === providerId)) throw new Error("The number couldn't join its campaign.");
    },
    async isVerifiedToText(providerId) {
      const { verifications } = await twilioAccount(access).messaging.get<{ verifications: { status: string }[] }>(
        `Tollfree/Verifications?TollfreePhoneNumberSid=${encodeURIComponent(providerId)}`,
      );
      return verifications.some(({ status }) => status === "TWILIO_APPROVED");
    },
    async giveBack(providerId) {
      await twilioAccount(access).remove(numberPath(providerId));
    },
  };
};

/** Cities that people are likely to try first. */
const CITIES: Record<string, [locality: string, region: string]> = {
  "212": ["New York", "NY"],
  "216": ["Cleveland", "OH"],
  "330": ["Akron", "OH"],
  "503": ["Portland", "OR"],
  "512": ["Austin", "TX"],
  "513": ["Cincinnati", "OH"],
  "614": ["Columbus", "OH"],
  "804": ["Richmond", "VA"],
};
const HOME = "614";
/** Area codes without a number to rent. The set-up refuses codes that begin with 0. */
const EMPTY = ["000", "999"];

const orderOf = (phoneNumber: string, owner: string) => `${owner}:${phoneNumber}`;

/** Offers the numbers from 555-0150 on in each area code: they are never given to real people. */
const standIn: PhoneNumbersPartner = {
  async find(digits, type) {
    const area = type === "tollFree" ? "800" : digits.slice(0, 3).padEnd(3, "0");
    if (digits && EMPTY.includes(area)) return [];
    const code = digits || type === "tollFree" ? area : HOME;
    const [locality, region] = (type === "local" && CITIES[code]) || [];
    return Array.from({ length: Number(FOUND_AT_ONCE) }, (_, index) => ({
      phoneNumber: `+1${code}55501${50 + index}`,
      numberType: type,
      ...(locality && { locality, region }),
    }));
  },
  async rent(phoneNumber, owner) {
    const providerId = orderOf(phoneNumber, owner);
    await exchangeCommand({ type: "order", id: providerId, item: `number ${phoneNumber}` });
    return { providerId };
  },
  async findRented(phoneNumber, owner) {
    const providerId = orderOf(phoneNumber, owner);
    try {
      await exchangeCommand({ type: "findOrder", id: providerId });
      return { providerId };
    } catch (error) {
      if (error instanceof Error && error.message === NOT_ORDERED) return null;
      throw error;
    }
  },
  setUp: async () => undefined,
  joinCampaign: async () => undefined,
  isVerifiedToText: async () => false,
  giveBack: (providerId) => exchangeCommand({ type: "giveBack", id: providerId }),
};

export const phoneNumbersPartner = () =>
  choosePartner({ settings: "TELEPHONY", client, standIn, missing: "No telephone service is connected." });
