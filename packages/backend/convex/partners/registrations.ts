import type { BusinessDetails } from "@velto/definitions/business-details";
import { choosePartner, type PartnerAccess } from "./choosePartner";
import { exchangeCommand } from "./telephony";
import { campaignTexts } from "./campaignTexts";
import { report } from "./twilio";
import { CompanyRefusal, twilioAccount } from "./twilioAccount";

/**
 * Each one needs those before it. Members text under the first campaign, sequences and other automatic texts under the
 * second.
 */
export const REGISTRATIONS = ["business", "callerName", "calls", "brand", "campaign", "automationCampaign"] as const;
export type Registration = (typeof REGISTRATIONS)[number];
type Reviewed = "brand" | "campaign" | "automationCampaign";

export interface RegistrationIssue {
  code?: number;
  label: string;
  message: string;
}

export interface RegistrationState {
  /** The company's id for it; for a campaign, that of the message service which numbers join. */
  sid: string;
  status: "PENDING" | "APPROVED" | "FAILED";
  issues?: RegistrationIssue[];
}

export interface RegistrationRequest {
  /** Our id: a repeated request with it returns what there is and costs nothing. */
  id: string;
  business: BusinessDetails;
  /** The company's ids of what is registered already. */
  known: Partial<Record<Registration, string>>;
  /** The company's id of the organisation's number. */
  numberId: string;
  /** How often a member has corrected the details, and has tried a failed step again. */
  corrections: number;
  retries: number;
}

/** Registers a business, so that carriers deliver its calls and texts. */
export interface RegistrationsPartner {
  /** Registers it, or updates what is registered with corrected details. */
  register(what: Registration, request: RegistrationRequest): Promise<RegistrationState>;
  /** Extends verification and caller name to a further number. */
  addNumber(numberId: string, known: RegistrationRequest["known"]): Promise<void>;
  /** How far the company's review has come. */
  review(what: Reviewed, request: RegistrationRequest): Promise<RegistrationState>;
  /** Whether registrations are only played: nothing is charged, and no carrier learns of them. */
  isPlayed?: boolean;
}

// The company's ids for the kinds of its registrations, the same for every account.
const POLICIES = {
  account: "RN6433641899984f951173ef1738c3bdd0",
  business: "RNdfbf3fae0e1107f8aded0e7cead80bf5",
  callerName: "RNf3db3cd1fe25fcfd3c3ded065c8fea53",
  calls: "RN7a97559effdf62d00f4298208492a5ea",
  brand: "RNb0d4771c2c98518d916a3d4cd70a8f8b",
};

type Campaign = "campaign" | "automationCampaign";

const CAMPAIGN_LABELS = { campaign: "Campaign", automationCampaign: "Automation campaign" };

interface Bundle {
  collection: "CustomerProfiles" | "TrustProducts";
  policy: string;
  name: string;
  email: string;
  /** The facts about the business, by the company's names for them. */
  facts: Record<string, Record<string, string>>;
  /** The ids of other things that belong to it. */
  links: string[];
  /** The number that it is for. */
  numberId?: string;
}

/** A fault that the company reports. Each of its services names the same fields differently. */
interface Fault {
  code?: number | string;
  error_code?: number | string;
  title?: string;
  friendly_name?: string;
  description?: string;
  failure_reason?: string;
  message?: string;
  fields?: string[];
}

function issuesIn(faults: Fault[] | null | undefined, label: string, whole: string): RegistrationIssue[] {
  const issues = (faults ?? []).map((fault) => {
    const code = Number(fault.code ?? fault.error_code);
    return {
      ...(code > 0 && { code }),
      label: fault.friendly_name ?? fault.fields?.[0]?.replaceAll("_", " ").toLowerCase() ?? fault.title ?? label,
      message: fault.description ?? fault.failure_reason ?? fault.message ?? fault.title ?? whole,
    };
  });
  return issues.length > 0 ? issues : [{ label, message: whole }];
}

const ADDRESS = "customer_profile_address";

/** The kind of a stored fact, by the beginning of its id. */
const KINDS_OF_FACTS: Record<string, string> = { IT: "EndUsers", RD: "SupportingDocuments" };

const UNVERIFIED = "The details couldn't be verified.";

const HANDED_IN = new Set(["pending-review", "in-review", "twilio-approved"]);

const client = (access: PartnerAccess): RegistrationsPartner => {
  type Account = ReturnType<typeof twilioAccount>;

  /** Finds the bundle by its name or creates it, updates its facts and submits it. */
  async function handIn(
    { trust }: Account,
    { collection, policy, name, email, facts, links, numberId }: Bundle,
  ): Promise<RegistrationState> {
    const query = new URLSearchParams({ FriendlyName: name, PolicySid: policy }).toString();
    const { results } = await trust.get<{ results: { sid: string; status: string }[] }>(`${collection}?${query}`);
    const { sid, status } =
      results[0] ??
      (await trust.post<{ sid: string; status: string }>(collection, {
        FriendlyName: name,
        Email: email,
        PolicySid: policy,
      }));
    const assignments = `${collection}/${sid}/EntityAssignments`;
    const assigned = await trust.get<{ results: { object_sid: string }[] }>(`${assignments}?PageSize=50`);
    const objects = assigned.results.map((each) => each.object_sid);
    const parts = await Promise.all(
      objects.flatMap((each) => {
        const kind = KINDS_OF_FACTS[each.slice(0, 2)];
        return kind ? [trust.get<{ sid: string; type: string }>(`${kind}/${each}`)] : [];
      }),
    );
    for (const [type, attributes] of Object.entries(facts)) {
      const kind = type === ADDRESS ? "SupportingDocuments" : "EndUsers";
      const known = parts.find((each) => each.type === type);
      const fields = { FriendlyName: `${name} ${type}`, Attributes: JSON.stringify(attributes) };
      if (known) await trust.post(`${kind}/${known.sid}`, fields);
      else {
        const made = await trust.post<{ sid: string }>(kind, { ...fields, Type: type });
        await trust.post(assignments, { ObjectSid: made.sid });
      }
    }
    for (const link of links) if (!objects.includes(link)) await trust.post(assignments, { ObjectSid: link });
    if (numberId) await linkNumber(trust, `${collection}/${sid}`, numberId);
    // A bundle that is under review or accepted can't be submitted again.
    if (HANDED_IN.has(status)) return { sid, status: "PENDING" };
    const evaluation = await trust.post<Evaluation>(`${collection}/${sid}/Evaluations`, { PolicySid: policy });
    if (evaluation.status === "noncompliant") {
      const faults = (evaluation.results ?? []).flatMap((part) =>
        part.passed ? [] : part.invalid?.length ? part.invalid : [part],
      );
      return { sid, status: "FAILED", issues: issuesIn(faults, "Business", UNVERIFIED) };
    }
    await trust.post(`${collection}/${sid}`, { Status: "pending-review" });
    return { sid, status: "PENDING" };
  }

  interface Evaluation {
    status: "compliant" | "noncompliant";
    results?: (Fault & { passed: boolean; invalid?: Fault[] })[];
  }

  async function linkNumber(trust: Account["trust"], bundle: string, numberId: string): Promise<void> {
    const endpoints = `${bundle}/ChannelEndpointAssignments`;
    const { results } = await trust.get<{ results: { channel_endpoint_sid: string }[] }>(`${endpoints}?PageSize=1000`);
    if (results.some((each) => each.channel_endpoint_sid === numberId)) return;
    await trust.post(endpoints, { ChannelEndpointType: "phone-number", ChannelEndpointSid: numberId });
  }

  /** A corrected address is stored as a new one, and replaces the earlier one in the paper that names it. */
  async function addAddress(account: Account, name: string, business: BusinessDetails): Promise<string> {
    const { sid } = await account.post<{ sid: string }>("Addresses.json", {
      FriendlyName: name,
      CustomerName: business.businessName,
      Street: business.street,
      StreetSecondary: business.streetSecondary,
      City: business.city,
      Region: business.region,
      PostalCode: business.postalCode,
      IsoCountry: "US",
    });
    return sid;
  }

  interface OwnProfile {
    sid: string;
    /** Only resellers may register further companies under their profile. Any other account texts for its own business. */
    isReseller: boolean;
    name: string;
    ein: string;
  }

  async function ownProfile({ trust }: Account): Promise<OwnProfile> {
    const query = new URLSearchParams({ PolicySid: POLICIES.account, Status: "twilio-approved" }).toString();
    const { results } = await trust.get<{ results: { sid: string }[] }>(`CustomerProfiles?${query}`);
    const sid = results[0]?.sid;
    if (!sid) throw new CompanyRefusal("The telephone account has no approved business profile of its own yet.");
    const assigned = await trust.get<{ results: { object_sid: string }[] }>(
      `CustomerProfiles/${sid}/EntityAssignments?PageSize=50`,
    );
    const people = assigned.results.filter(({ object_sid }) => object_sid.startsWith("IT"));
    const facts = await Promise.all(
      people.map(({ object_sid }) => trust.get<{ attributes: string | object }>(`EndUsers/${object_sid}`)),
    );
    const known = facts.map(
      ({ attributes }) =>
        (typeof attributes === "string" ? JSON.parse(attributes) : attributes) as Record<string, string | undefined>,
    );
    const business = known.find(({ business_identity: identity }) => identity) ?? {};
    return {
      sid,
      isReseller: business["business_identity"] !== "direct_customer",
      name: business["business_name"] ?? "another company",
      ein: business["business_registration_number"]?.replaceAll(/\D/g, "") ?? "",
    };
  }

  async function registerBusiness(account: Account, { id, business }: RegistrationRequest): Promise<RegistrationState> {
    const own = await ownProfile(account);
    if (!own.isReseller) {
      if (own.ein && own.ein !== business.ein.replaceAll(/\D/g, ""))
        throw new CompanyRefusal(`The telephone account is registered for ${own.name} alone: check the EIN.`);
      return { sid: own.sid, status: "APPROVED" };
    }
    return handIn(account, {
      collection: "CustomerProfiles",
      policy: POLICIES.business,
      name: id,
      email: business.email,
      facts: {
        customer_profile_business_information: {
          business_name: business.businessName,
          business_type: business.businessType,
          business_identity: "direct_customer",
          business_industry: "BANKING",
          business_registration_identifier: "EIN",
          business_registration_number: business.ein.replace(/^(\d\d)(\d{7})$/, "$1-$2"),
          business_regions_of_operation: "USA_AND_CANADA",
          website_url: business.website,
          social_media_profile_urls: "",
        },
        authorized_representative_1: {
          first_name: business.firstName,
          last_name: business.lastName,
          email: business.email,
          phone_number: business.phone,
          business_title: business.title,
          job_position: business.jobPosition,
        },
        [ADDRESS]: { address_sids: await addAddress(account, id, business) },
      },
      links: [own.sid],
    });
  }

  async function registerCalls(
    account: Account,
    what: "callerName" | "calls",
    { id, business, known, numberId }: RegistrationRequest,
  ): Promise<RegistrationState> {
    // Only a number that the business profile holds can be registered further.
    await linkNumber(account.trust, `CustomerProfiles/${known.business ?? ""}`, numberId);
    return handIn(account, {
      collection: "TrustProducts",
      policy: POLICIES[what],
      name: id,
      email: business.email,
      facts: what === "callerName" ? { cnam_information: { cnam_display_name: business.callerName } } : {},
      links: [known.business ?? ""],
      numberId,
    });
  }

  interface Brand {
    sid: string;
    a2p_profile_bundle_sid: string;
    customer_profile_bundle_sid: string;
    status: string;
    /** An approved brand whose company couldn't be identified gets no campaign. */
    identity_status?: string | null;
    errors?: Fault[] | null;
    failure_reason?: string | null;
  }

  const stateOfBrand = ({ sid, status, identity_status, errors, failure_reason }: Brand): RegistrationState => {
    const isUnknown = status === "APPROVED" && identity_status === "UNVERIFIED";
    const isRefused = ["FAILED", "SUSPENDED"].includes(status) || isUnknown;
    if (isRefused) return { sid, status: "FAILED", issues: issuesIn(errors, "Brand", failure_reason ?? UNVERIFIED) };
    return { sid, status: status === "APPROVED" ? status : "PENDING" };
  };

  /** A brand stays pending for ever when the business itself was refused. */
  async function reviewBrand({ messaging, trust }: Account, known: RegistrationRequest["known"]) {
    const brand = stateOfBrand(
      await messaging.get<Brand>(`a2p/BrandRegistrations/${encodeURIComponent(known.brand ?? "")}`),
    );
    if (brand.status !== "PENDING" || !known.business) return brand;
    const profile = await trust.get<{ status: string; errors?: Fault[] | null }>(`CustomerProfiles/${known.business}`);
    if (profile.status !== "twilio-rejected") return brand;
    return { ...brand, status: "FAILED" as const, issues: issuesIn(profile.errors, "Business", UNVERIFIED) };
  }

  async function registerBrand(account: Account, request: RegistrationRequest): Promise<RegistrationState> {
    const { id, business, known } = request;
    const { data } = await account.messaging.get<{ data: Brand[] }>("a2p/BrandRegistrations?PageSize=1000");
    // The company may have registered its brand in the telephone company's console already.
    const own = data.find((each) => each.customer_profile_bundle_sid === known.business);
    if (own && stateOfBrand(own).status !== "FAILED" && !(await ownProfile(account)).isReseller)
      return stateOfBrand(own);
    const handedIn = await handIn(account, {
      collection: "TrustProducts",
      policy: POLICIES.brand,
      name: id,
      email: business.email,
      facts: {
        us_a2p_messaging_profile_information: {
          company_type: business.companyType,
          ...(business.companyType === "public" && {
            stock_exchange: business.stockExchange,
            stock_ticker: business.stockTicker,
            // This address gets a letter with a link that confirms the brand.
            brand_contact_email: business.email,
          }),
        },
      },
      links: [known.business ?? ""],
    });
    if (handedIn.status === "FAILED") return handedIn;
    const bundle = handedIn.sid;
    const brand = data.find((each) => each.a2p_profile_bundle_sid === bundle);
    // A refused brand is submitted again: only a new one costs money.
    if (brand && stateOfBrand(brand).status === "FAILED") {
      await account.messaging.post(`a2p/BrandRegistrations/${brand.sid}`, {});
      return { sid: brand.sid, status: "PENDING" };
    }
    return stateOfBrand(
      brand ??
        (await account.messaging.post<Brand>("a2p/BrandRegistrations", {
          CustomerProfileBundleSid: known.business ?? "",
          A2PProfileBundleSid: bundle,
        })),
    );
  }

  interface RegisteredCampaign {
    sid: string;
    brand_registration_sid: string;
    campaign_status: string;
    errors?: Fault[] | null;
  }

  const campaignsOf = (sid: string) => `Services/${encodeURIComponent(sid)}/Compliance/Usa2p`;

  async function findCampaign({ messaging }: Account, sid: string): Promise<RegisteredCampaign | undefined> {
    const { compliance } = await messaging.get<{ compliance: RegisteredCampaign[] }>(campaignsOf(sid));
    return compliance[0];
  }

  function stateOfCampaign(what: Campaign, sid: string, campaign: RegisteredCampaign | undefined): RegistrationState {
    if (campaign?.campaign_status === "VERIFIED") return { sid, status: "APPROVED" };
    if (campaign?.campaign_status !== "FAILED") return { sid, status: "PENDING" };
    return {
      sid,
      status: "FAILED",
      issues: issuesIn(campaign.errors, CAMPAIGN_LABELS[what], "The campaign was refused."),
    };
  }

  interface Service {
    sid: string;
    friendly_name: string;
    inbound_request_url?: string | null;
  }

  /** Answers to the service's numbers come to us. */
  const incoming = () => ({
    InboundRequestUrl: report("incoming-text"),
    FallbackUrl: report("incoming-text"),
    FallbackMethod: "POST",
  });

  /** A campaign that the company has registered for this brand in the console, unless another program gets its texts. */
  async function findOwnCampaign(
    account: Account,
    services: readonly Service[],
    known: RegistrationRequest["known"],
  ): Promise<Service | undefined> {
    for (const service of services) {
      if (service.inbound_request_url || Object.values(known).includes(service.sid)) continue;
      const campaign = await findCampaign(account, service.sid);
      if (campaign?.brand_registration_sid !== known.brand || campaign?.campaign_status === "FAILED") continue;
      await account.messaging.post(`Services/${service.sid}`, incoming());
      return service;
    }
    return undefined;
  }

  async function registerCampaign(
    account: Account,
    what: Campaign,
    { id, business, known }: RegistrationRequest,
  ): Promise<RegistrationState> {
    const { messaging } = account;
    const { services } = await messaging.get<{ services: Service[] }>("Services?PageSize=1000");
    const { sid } =
      services.find((each) => each.sid === known[what] || each.friendly_name === id) ??
      (await findOwnCampaign(account, services, known)) ??
      (await messaging.post<{ sid: string }>("Services", { FriendlyName: id, ...incoming() }));
    const registered = await findCampaign(account, sid);
    if (registered && registered.campaign_status !== "FAILED") return stateOfCampaign(what, sid, registered);
    const { UsAppToPersonUsecase, ...texts } = campaignTexts(what, business);
    // A refused campaign is changed and reviewed again, as a refused brand is.
    if (registered) {
      await messaging.post(`${campaignsOf(sid)}/${encodeURIComponent(registered.sid)}`, texts);
    } else {
      const added = { ...texts, BrandRegistrationSid: known.brand ?? "", UsAppToPersonUsecase };
      await messaging.post(campaignsOf(sid), added);
    }
    return { sid, status: "PENDING" };
  }

  return {
    async register(what, request) {
      const account = twilioAccount(access);
      switch (what) {
        case "business":
          return registerBusiness(account, request);
        case "callerName":
        case "calls":
          return registerCalls(account, what, request);
        case "brand":
          return registerBrand(account, request);
        case "campaign":
        case "automationCampaign":
          return registerCampaign(account, what, request);
        default:
          return what satisfies never;
      }
    },
    async addNumber(numberId, { business, calls, callerName }) {
      if (!business) return;
      const { trust } = twilioAccount(access);
      await linkNumber(trust, `CustomerProfiles/${business}`, numberId);
      for (const sid of [calls, callerName]) if (sid) await linkNumber(trust, `TrustProducts/${sid}`, numberId);
    },
    async review(what, { known }) {
      const account = twilioAccount(access);
      if (what === "brand") return reviewBrand(account, known);
      const sid = known[what] ?? "";
      return stateOfCampaign(what, sid, await findCampaign(account, sid));
    },
  };
};

const PAID: Partial<Record<Registration, string>> = {
  brand: "brand registration",
  campaign: "campaign registration",
  automationCampaign: "campaign registration",
};

const says = ({ business }: RegistrationRequest, word: string) => business.businessName.toLowerCase().includes(word);

const PLAYED_ISSUES = {
  correction: [
    { code: 30795, label: "EIN", message: "The number doesn't belong to this legal business name." },
    { label: "Website", message: "The page doesn't show the business name." },
  ],
  carrier: [{ code: 30896, label: "Campaign", message: "The website doesn't ask people for their consent to texts." }],
};

/** Words in the business name play what can go wrong: "correction", "carrier" and "fail". */
const standIn: RegistrationsPartner = {
  isPlayed: true,
  async register(what, request) {
    if (what === "campaign" && says(request, "fail") && request.retries === 0) {
      throw new CompanyRefusal("The telephone company couldn't take the campaign.");
    }
    const item = PAID[what];
    if (item) await exchangeCommand({ type: "order", id: request.id, item });
    const isReviewed = what === "brand" || (what === "campaign" && says(request, "carrier"));
    return { sid: `played-${request.id}`, status: isReviewed ? "PENDING" : "APPROVED" };
  },
  addNumber: async () => undefined,
  async review(what, request) {
    const sid = request.known[what] ?? "";
    const word = what === "brand" ? "correction" : "carrier";
    if (!says(request, word) || request.corrections > 0) return { sid, status: "APPROVED" };
    return { sid, status: "FAILED", issues: PLAYED_ISSUES[word] };
  },
};

export const registrationsPartner = () =>
  choosePartner({ settings: "TELEPHONY", client, standIn, missing: "No telephone service is connected." });
