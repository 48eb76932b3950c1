import type { BusinessDetails } from "@velto/definitions/business-details";
import { choosePartner, type PartnerAccess } from "./choosePartner";
import { exchangeCommand } from "./telephony";
import { callback } from "./twilio";
import { CompanyRefusal, twilioAccount } from "./twilioAccount";

/** In the order in which they build on each other. Members text under the first campaign, the program under the second. */
export const REGISTRATIONS = ["business", "callerName", "calls", "brand", "campaign", "automationCampaign"] as const;
export type Registration = (typeof REGISTRATIONS)[number];
type Reviewed = "brand" | "campaign" | "automationCampaign";

export interface RegistrationIssue {
  code?: number;
  label: string;
  message: string;
}

export interface RegistrationState {
  /** The company's name for it; of a campaign, that of the message service which numbers join. */
  sid: string;
  status: "PENDING" | "APPROVED" | "FAILED";
  issues?: RegistrationIssue[];
}

export interface RegistrationRequest {
  /** Ours: who asks again for it gets what there is and pays nothing. */
  id: string;
  business: BusinessDetails;
  /** What the company has registered already. */
  known: Partial<Record<Registration, string>>;
  /** The company's name for the organisation's number. */
  numberId: string;
  /** How often a member has corrected the details, and has tried a failed step again. */
  corrections: number;
  retries: number;
}

/** Registers a business, so that its calls and texts reach people. */
export interface RegistrationsPartner {
  /** Registers it, or brings what there is up to date with corrected details. */
  register(what: Registration, request: RegistrationRequest): Promise<RegistrationState>;
  /** How far the review has come. */
  review(what: Reviewed, request: RegistrationRequest): Promise<RegistrationState>;
  /** Nothing is charged, and the registrations reach nobody. */
  isPlayed?: boolean;
}

// The company's names for the kinds of its registrations, the same for every account.
const POLICIES = {
  account: "RN6433641899984f951173ef1738c3bdd0",
  business: "RNdfbf3fae0e1107f8aded0e7cead80bf5",
  callerName: "RNf3db3cd1fe25fcfd3c3ded065c8fea53",
  calls: "RN7a97559effdf62d00f4298208492a5ea",
  brand: "RNb0d4771c2c98518d916a3d4cd70a8f8b",
};

const PURPOSES = {
  campaign: {
    usecase: "CUSTOMER_CARE",
    description: "Loan officers answer borrowers' questions and ask for what their mortgage applications need.",
    samples: [
      "Hi Ada, this is Nora. Your appraisal is booked for Tuesday at 10. Reply STOP to opt out.",
      "Hi Ada, we still need your latest pay stub to finish your application. Reply STOP to opt out.",
    ],
  },
  automationCampaign: {
    usecase: "MIXED",
    description: "People who asked for a mortgage quote get answers, reminders and follow-ups about their request.",
    samples: [
      "Hi Ada, thanks for asking about a home loan. When is a good time to talk? Reply STOP to opt out.",
      "Hi Ada, a reminder of your call with us tomorrow at 10. Reply STOP to opt out.",
    ],
  },
};
const CONSENT =
  "People enter their number on the company's website or application and agree to be texted about their loan. Consent is never shared.";

type Campaign = keyof typeof PURPOSES;

const CAMPAIGN_LABELS = { campaign: "Campaign", automationCampaign: "Automation campaign" };
const REFUSED = "The campaign was refused.";

interface Bundle {
  collection: "CustomerProfiles" | "TrustProducts";
  policy: string;
  name: string;
  email: string;
  /** What it says about the business, by the company's words for it. */
  facts: Record<string, Record<string, string>>;
  /** Other things that belong to it. */
  links: string[];
}

const HANDED_IN = new Set(["pending-review", "in-review", "twilio-approved"]);

const client = (access: PartnerAccess): RegistrationsPartner => {
  type Account = ReturnType<typeof twilioAccount>;

  /** Finds the bundle by its name or makes it, brings its facts up to date and hands it in. */
  async function handIn(
    { trust }: Account,
    { collection, policy, name, email, facts, links }: Bundle,
  ): Promise<string> {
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
    const people = await Promise.all(
      objects
        .filter((each) => each.startsWith("IT"))
        .map((each) => trust.get<{ sid: string; type: string }>(`EndUsers/${each}`)),
    );
    for (const [type, attributes] of Object.entries(facts)) {
      const known = people.find((each) => each.type === type);
      const fields = { FriendlyName: `${name} ${type}`, Attributes: JSON.stringify(attributes) };
      if (known) await trust.post(`EndUsers/${known.sid}`, fields);
      else {
        const made = await trust.post<{ sid: string }>("EndUsers", { ...fields, Type: type });
        await trust.post(assignments, { ObjectSid: made.sid });
      }
    }
    for (const link of links) if (!objects.includes(link)) await trust.post(assignments, { ObjectSid: link });
    // What is being looked at, or was accepted, can't be handed in again.
    if (!HANDED_IN.has(status)) await trust.post(`${collection}/${sid}`, { Status: "pending-review" });
    return sid;
  }

  /** The address as a paper of its own. A corrected one is a new paper. */
  async function addressPaper(account: Account, name: string, business: BusinessDetails): Promise<string> {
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
    const paper = await account.trust.post<{ sid: string }>("SupportingDocuments", {
      FriendlyName: name,
      Type: "customer_profile_address",
      Attributes: JSON.stringify({ address_sids: sid }),
    });
    return paper.sid;
  }

  async function registerBusiness(account: Account, { id, business }: RegistrationRequest): Promise<string> {
    const query = new URLSearchParams({ PolicySid: POLICIES.account, Status: "twilio-approved" }).toString();
    const { results } = await account.trust.get<{ results: { sid: string }[] }>(`CustomerProfiles?${query}`);
    const own = results[0]?.sid;
    if (!own) throw new CompanyRefusal("The telephone account has no approved business profile of its own yet.");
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
          business_registration_number: business.ein,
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
      },
      links: [own, await addressPaper(account, id, business)],
    });
  }

  async function registerCalls(
    account: Account,
    what: "callerName" | "calls",
    { id, business, known, numberId }: RegistrationRequest,
  ): Promise<string> {
    const sid = await handIn(account, {
      collection: "TrustProducts",
      policy: POLICIES[what],
      name: id,
      email: business.email,
      facts: what === "callerName" ? { cnam_information: { cnam_display_name: business.callerName } } : {},
      links: [known.business ?? ""],
    });
    const endpoints = `TrustProducts/${sid}/ChannelEndpointAssignments`;
    const { results } = await account.trust.get<{ results: { channel_endpoint_sid: string }[] }>(endpoints);
    if (!results.some((each) => each.channel_endpoint_sid === numberId)) {
      await account.trust.post(endpoints, { ChannelEndpointType: "phone-number", ChannelEndpointSid: numberId });
    }
    return sid;
  }

  interface Brand {
    sid: string;
    a2p_profile_bundle_sid: string;
    status: string;
    errors?: { code?: number; title?: string; description?: string; fields?: string[] }[];
    failure_reason?: string | null;
  }

  const stateOfBrand = ({ sid, status, errors = [], failure_reason: reason }: Brand): RegistrationState => {
    if (status === "APPROVED") return { sid, status };
    if (status !== "FAILED") return { sid, status: "PENDING" };
    const issues = errors.map(({ code, title, description, fields }) => ({
      ...(code && { code }),
      label: fields?.[0]?.replaceAll("_", " ") ?? title ?? "Brand",
      message: description ?? title ?? "The details couldn't be verified.",
    }));
    const whole = [{ label: "Brand", message: reason ?? "The details couldn't be verified." }];
    return { sid, status, issues: issues.length > 0 ? issues : whole };
  };

  async function registerBrand(account: Account, request: RegistrationRequest): Promise<RegistrationState> {
    const { id, business, known } = request;
    const bundle = await handIn(account, {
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
          }),
        },
      },
      links: [known.business ?? ""],
    });
    const { data } = await account.messaging.get<{ data: Brand[] }>("a2p/BrandRegistrations?PageSize=1000");
    const brand = data.find((each) => each.a2p_profile_bundle_sid === bundle);
    // A refused brand is handed in again; only a new one is paid for.
    if (brand?.status === "FAILED") {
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
    campaign_status: string;
    errors?: { error_code?: number; error_description?: string }[];
  }

  const campaignsOf = (sid: string) => `Services/${encodeURIComponent(sid)}/Compliance/Usa2p`;

  async function findCampaign({ messaging }: Account, sid: string): Promise<RegisteredCampaign | undefined> {
    const { compliance } = await messaging.get<{ compliance: RegisteredCampaign[] }>(campaignsOf(sid));
    return compliance[0];
  }

  function stateOfCampaign(what: Campaign, sid: string, campaign: RegisteredCampaign | undefined): RegistrationState {
    if (campaign?.campaign_status === "VERIFIED") return { sid, status: "APPROVED" };
    if (campaign?.campaign_status !== "FAILED") return { sid, status: "PENDING" };
    const label = CAMPAIGN_LABELS[what];
    const issues = (campaign.errors ?? []).map(({ error_code: code, error_description: message }) => ({
      ...(code && { code }),
      label,
      message: message ?? REFUSED,
    }));
    return { sid, status: "FAILED", issues: issues.length > 0 ? issues : [{ label, message: REFUSED }] };
  }

  async function registerCampaign(
    account: Account,
    what: Campaign,
    { id, business, known }: RegistrationRequest,
  ): Promise<RegistrationState> {
    const { messaging } = account;
    const { services } = await messaging.get<{ services: { sid: string; friendly_name: string }[] }>(
      "Services?PageSize=1000",
    );
    const { sid } =
      services.find((each) => each.friendly_name === id) ??
      (await messaging.post<{ sid: string }>("Services", {
        FriendlyName: id,
        InboundRequestUrl: callback("incoming-text"),
      }));
    const registered = await findCampaign(account, sid);
    if (registered && registered.campaign_status !== "FAILED") return stateOfCampaign(what, sid, registered);
    const { usecase, description, samples } = PURPOSES[what];
    const texts = {
      Description: `${business.businessName}: ${description}`,
      MessageFlow: `${CONSENT} ${business.website}`,
      MessageSamples: samples,
      HasEmbeddedLinks: "true",
      HasEmbeddedPhone: "true",
    };
    // A refused campaign is changed and looked at again, as a refused brand is.
    if (registered) {
      const changed = { ...texts, AgeGated: "false", DirectLending: "true" };
      await messaging.post(`${campaignsOf(sid)}/${encodeURIComponent(registered.sid)}`, changed);
    } else {
      const added = { ...texts, BrandRegistrationSid: known.brand ?? "", UsAppToPersonUsecase: usecase };
      await messaging.post(campaignsOf(sid), added);
    }
    return { sid, status: "PENDING" };
  }

  return {
    async register(what, request) {
      const account = twilioAccount(access);
      switch (what) {
        case "business":
          return { sid: await registerBusiness(account, request), status: "PENDING" };
        case "callerName":
        case "calls":
          return { sid: await registerCalls(account, what, request), status: "PENDING" };
        case "brand":
          return registerBrand(account, request);
        case "campaign":
        case "automationCampaign":
          return registerCampaign(account, what, request);
        default:
          return what satisfies never;
      }
    },
    async review(what, { known }) {
      const account = twilioAccount(access);
      const sid = known[what] ?? "";
      if (what === "brand") {
        return stateOfBrand(await account.messaging.get<Brand>(`a2p/BrandRegistrations/${encodeURIComponent(sid)}`));
      }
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

/** Words in the business name lead to what can go wrong: "correction", "carrier" and "fail". */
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
  async review(what, request) {
    const sid = request.known[what] ?? "";
    const word = what === "brand" ? "correction" : "carrier";
    if (!says(request, word) || request.corrections > 0) return { sid, status: "APPROVED" };
    return { sid, status: "FAILED", issues: PLAYED_ISSUES[word] };
  },
};

export const registrationsPartner = () =>
  choosePartner({ settings: "TELEPHONY", client, standIn, missing: "No telephone service is connected." });
