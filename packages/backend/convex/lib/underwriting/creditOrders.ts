import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { creditAgency, type HomeAddress } from "../../partners/credit";
import { LONGEST_ORDER } from "../../partners/orderGateway";
import { agencyLogin, creditConnections, credentialModeOf } from "../connections/creditLogins";
import type { MemberMutationCtx, MemberQueryCtx } from "../functions";
import { peopleOf } from "../loan/loanPeople";
import { isWhole } from "../loan/taxNumber";

type CreditRequest = Doc<"creditRequests">;

export const MOST_BORROWERS = 2;

export const creditRequestsOf = (ctx: QueryCtx, loanId: Id<"newLoans">): Promise<CreditRequest[]> =>
  ctx.db
    .query("creditRequests")
    .withIndex("by_loanId", (q) => q.eq("loanId", loanId))
    .order("desc")
    .collect();

/** Whether the order keeps members from placing another one: that may be a second inquiry on the borrower's credit. */
export const isOpenOrder = ({ status, acknowledged }: Pick<CreditRequest, "status" | "acknowledged">) =>
  status === "pending" && !acknowledged;

export const borrowersOf = async (ctx: QueryCtx, loanId: Id<"newLoans">) =>
  (await peopleOf(ctx, loanId)).filter(({ borrower }) => borrower);

export const canBeReported = ({ taxpayerIdentifier, birthDate, orgId }: Doc<"loanPeople">): boolean =>
  Boolean(birthDate) && isWhole(taxpayerIdentifier, orgId);

export const MISSING_FACTS = "Add each borrower's Social Security number & date of birth.";

interface CreditProvider {
  slug: string;
  softPullEnabled?: boolean;
  unavailableReason?: string;
  reissueUnavailableReason?: string;
}

export interface CreditOptions {
  providers: CreditProvider[];
  defaultProviderSlug?: string;
  unavailableReason?: string;
  /** Borrowers without the facts that a new report takes. */
  incompleteBorrowerIds: Id<"loanPeople">[];
  pending: boolean;
  uncertain: boolean;
  canRecover: boolean;
  canAcknowledge: boolean;
  /** An order says which one its member knew as the latest: a colleague may have ordered since. */
  latestOrderId: Id<"creditRequests"> | null;
  /** When the newest report was ordered. */
  lastReportAt: number | null;
}

/** What the caller can order for the loan now, and what stands in the way. */
export async function creditOptions(ctx: MemberQueryCtx, loan: Doc<"newLoans">): Promise<CreditOptions> {
  const [connections, borrowers, requests] = await Promise.all([
    creditConnections(ctx, loan.orgId),
    borrowersOf(ctx, loan._id),
    creditRequestsOf(ctx, loan._id),
  ]);
  const incomplete = borrowers.filter((borrower) => !canBeReported(borrower));
  const missing = incomplete.length < borrowers.length ? undefined : MISSING_FACTS;
  const { _id: membershipId } = ctx.caller.membership;
  const providers = await Promise.all(
    connections.map(async (connection): Promise<CreditProvider> => {
      const [login, softLogin] = await Promise.all([
        agencyLogin(ctx, connection, membershipId, { softPull: false }),
        agencyLogin(ctx, connection, membershipId, { softPull: true }),
      ]);
      const isShared = credentialModeOf(connection.config) === "organization";
      const noLogin = isShared ? "Add its login in Settings → Integrations." : "Add your login in Connected Accounts.";
      const reason = login ? undefined : noLogin;
      return {
        slug: connection.config.kind,
        softPullEnabled: softLogin !== null,
        unavailableReason: reason ?? missing,
        reissueUnavailableReason: reason,
      };
    }),
  );
  const open = requests.filter(isOpenOrder);
  const report = requests.find(({ status }) => status === "success");
  const uncertain = open.length > 0 && open.every(({ outcome }) => outcome === "uncertain");
  return {
    providers,
    defaultProviderSlug: connections.find(({ config }) => config.defaultProvider)?.config.kind,
    unavailableReason: borrowers.length === 0 ? "Add a borrower before pulling credit." : undefined,
    incompleteBorrowerIds: incomplete.map(({ _id }) => _id),
    pending: open.length > 0,
    uncertain,
    canRecover: uncertain,
    canAcknowledge: uncertain,
    latestOrderId: requests[0]?._id ?? null,
    lastReportAt: report ? (report.requestedAt ?? report._creationTime) : null,
  };
}

export const ORDER_RUNS =
  "Your credit report is being prepared. Wait for this request to finish before ordering again.";
export const ORDER_ENDED =
  "The previous credit request has finished. Review its result, then open Pull Credit again if you still need another report.";
const ORDER_UNCERTAIN =
  "The previous credit request has an uncertain result. Retrieve it before requesting another report.";

interface ProviderChoice {
  isReissue: boolean;
  acknowledges: boolean;
}

/** The agency that an order would go to, or the sentence that says why there can't be one. */
export function orderedProvider(
  options: CreditOptions,
  { isReissue, acknowledges }: ProviderChoice,
): { provider: CreditProvider } | { refusal: string } {
  const { providers, defaultProviderSlug, unavailableReason, pending, canAcknowledge, uncertain } = options;
  if (unavailableReason) return { refusal: unavailableReason };
  if (providers.length === 0)
    return { refusal: "Enable your credit provider & add its credentials in Settings → Integrations." };
  const provider =
    providers.find(({ slug }) => slug === defaultProviderSlug) ?? (providers.length === 1 ? providers[0] : undefined);
  if (!provider) return { refusal: "Choose a default credit provider in Settings → Integrations." };
  const reason = isReissue ? provider.reissueUnavailableReason : provider.unavailableReason;
  if (reason) return { refusal: reason };
  if (pending && !(canAcknowledge && acknowledges)) return { refusal: uncertain ? ORDER_UNCERTAIN : ORDER_RUNS };
  return { provider };
}

/** How an order or its report tells whom it is about. */
export const peopleIn = (people: readonly Doc<"loanPeople">[]) => ({
  borrowerIds: people.map(({ _id }) => _id),
  borrowerFirstName: people.map(({ fullName }) => fullName || "Borrower").join(" & "),
  creditRequestType: people.length > 1 ? ("Joint" as const) : ("Individual" as const),
});

interface NewOrder {
  loan: Doc<"newLoans">;
  borrowers: readonly Doc<"loanPeople">[];
  providerSlug: string;
  softPull?: boolean;
  /** Number of a report that is issued again. */
  reference?: string;
}

/** Stores an order and sends it. What may be ordered has been checked. */
export async function placeCreditOrder(
  ctx: MemberMutationCtx,
  { loan, borrowers, providerSlug, softPull = false, reference }: NewOrder,
): Promise<Id<"creditRequests">> {
  const { delay } = creditAgency();
  await setAsideOpenOrders(ctx, loan._id);
  const id = await ctx.db.insert("creditRequests", {
    orgId: loan.orgId,
    loanId: loan._id,
    ...peopleIn(borrowers),
    borrowerLastName: "",
    creditRequestActionType: reference === undefined ? "Submit" : "Reissue",
    creditReportType: "Merge",
    creditReportIdentifier: reference ?? "",
    creditRequestId: "",
    providerSlug,
    hasEquifax: true,
    hasExperian: true,
    hasTransUnion: true,
    status: "pending",
    requestedAt: Date.now(),
    xmlStorageKey: "",
    pdfStorageKey: "",
    outcome: "running",
    softPull,
    orderedBy: ctx.caller.membership._id,
  });
  await ctx.scheduler.runAfter(delay, internal.loanCreditRequests.send, { id });
  await watchCreditOrder(ctx, id);
  return id;
}

/** An answer that was lost in a restart leaves an uncertain order, not one that runs for ever. */
export async function watchCreditOrder(ctx: MutationCtx, id: Id<"creditRequests">): Promise<void> {
  const patience = creditAgency().delay + LONGEST_ORDER + 5000;
  await ctx.scheduler.runAfter(patience, internal.loanCreditRequests.lose, { id });
}

/** The member has taken the risk of ordering twice. The earlier report may have arrived all the same. */
async function setAsideOpenOrders(ctx: MutationCtx, loanId: Id<"newLoans">): Promise<void> {
  for (const order of await creditRequestsOf(ctx, loanId)) {
    if (!isOpenOrder(order)) continue;
    await ctx.db.patch(order._id, { acknowledged: true });
    await ctx.scheduler.runAfter(creditAgency().delay, internal.loanCreditRequests.retrieve, { id: order._id });
  }
}

async function homeOf(ctx: QueryCtx, personId: Id<"loanPeople">): Promise<HomeAddress | undefined> {
  const residences = await ctx.db
    .query("loanPersonResidences")
    .withIndex("by_personId", (q) => q.eq("personId", personId))
    .collect();
  const home = residences.find(({ residencyType }) => residencyType === "Current")?.address;
  return (
    home && {
      street: [home.addressLine1, home.addressLine2].filter(Boolean).join(" "),
      unit: home.unitIdentifier,
      city: home.city,
      state: home.stateCode,
      zip: home.postalCode,
    }
  );
}

/** What the agency is told; texts that only the job opens are sealed. */
export async function sealedOrder(ctx: QueryCtx, request: CreditRequest) {
  const connections = await creditConnections(ctx, request.orgId);
  const connection = connections.find(({ config }) => config.kind === request.providerSlug);
  const login = connection && (await agencyLogin(ctx, connection, request.orderedBy, request));
  if (!login) return null;
  const people = await Promise.all(
    request.borrowerIds.map(async (id) => ({ person: await ctx.db.get(id), address: await homeOf(ctx, id) })),
  );
  return {
    orgId: request.orgId,
    login: { username: login.username, passwordSealed: login.passwordSealed },
    provider: request.providerSlug,
    softPull: request.softPull,
    reference: request.creditRequestActionType === "Reissue" ? request.creditReportIdentifier : undefined,
    borrowers: people.flatMap(({ person, address }) =>
      person
        ? [
            {
              name: person.fullName,
              birthDate: person.birthDate ?? "",
              taxNumberSealed: person.taxpayerIdentifier?.valueSealed ?? "",
              address,
            },
          ]
        : [],
    ),
  };
}
