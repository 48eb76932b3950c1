import { formatLoanKey } from "@velto/loan/loan-key";
import type { NotificationEventPayload, NotificationKind } from "./notifications";

export interface RenderedNotification {
  title: string;
  body: string;
  /** On a screen that shows each subject once, a newer notification replaces the one with the same tag. */
  tag: string;
  url: string;
}

interface Rendering {
  /** How many events it stands for. */
  count: number;
  payload: NotificationEventPayload;
  subjectId?: string | undefined;
  notificationId?: string | undefined;
}

export function isPhoneNotification(kind: NotificationKind): boolean {
  return kind === "missedCall" || kind === "voicemail";
}

export function pluralize(count: number, singular: string, plural = `${singular}s`): string {
  return count === 1 ? singular : plural;
}

type Sender = Pick<Extract<NotificationEventPayload, { kind: "newSms" }>, "senderName" | "senderPhone">;

export function getSender({ senderName, senderPhone }: Sender): string {
  return senderName || senderPhone || "a borrower";
}

/** One wording for the program, mail and the operating system's own notifications. */
export function renderNotification({ count, payload, subjectId, notificationId }: Rendering): RenderedNotification {
  const { kind } = payload;
  const of = (subject: string) => `${kind}:${subject}`;
  switch (kind) {
    case "missedCall":
      return {
        title: count === 1 ? "Missed call" : `${count} missed calls`,
        body: `${count} missed ${pluralize(count, "call")} from ${payload.displayName ?? payload.from}.`,
        tag: of(subjectId ?? payload.from),
        url: inboxLink(notificationId),
      };
    case "voicemail":
      return {
        title: "New voicemail",
        body: `A new voicemail from ${payload.displayName ?? payload.from} is ready to play.`,
        tag: of(subjectId ?? payload.callId),
        url: inboxLink(notificationId),
      };
    case "newSms": {
      const sender = getSender(payload);
      return {
        title: count === 1 ? `New message from ${sender}` : `${count} new messages from ${sender}`,
        body: `${count} new ${pluralize(count, "message")} from ${sender}.`,
        tag: of(subjectId ?? payload.conversationId),
        url: payload.teamIdentifier
          ? loanLink(payload, "")
          : `/inbox?conversationId=${encodeURIComponent(payload.conversationId)}`,
      };
    }
    case "smsHandoff":
      return {
        title: `Fresh handoff from ${payload.borrowerName}`,
        body: `${payload.borrowerName}: ${payload.reason}`,
        tag: of(payload.sequenceRunId ?? payload.appId),
        url: loanLink(payload, payload.activityId ? `#activity-${payload.activityId}` : ""),
      };
    case "newLead": {
      // Some leads don't say where the home is.
      const place = payload.state ? ` in ${payload.state.toUpperCase()}` : "";
      const url = `/loans/${keyOf(payload.teamIdentifier, payload.loanNumber)}`;
      if ("askedAgain" in payload && payload.askedAgain) {
        const title = `${payload.askedAgain} asked again`;
        return { title, body: `${title}. Their loan is open in Velto.`, tag: of(subjectId ?? kind), url };
      }
      if ("says" in payload && payload.says) {
        const title = `Changes to ${keyOf(payload.teamIdentifier, payload.loanNumber)} wait for you`;
        return { title, body: `${payload.says}. Nothing was changed in Velto.`, tag: of(subjectId ?? kind), url };
      }
      if ("isHeld" in payload && payload.isHeld) {
        const title = count === 1 ? "A new lead waits for you" : `${count} new leads wait for you`;
        return { title, body: `${title}. No sequence writes to them by itself.`, tag: of(subjectId ?? kind), url };
      }
      if ("unlicensed" in payload && payload.unlicensed) {
        const title =
          count === 1 ? `A lead${place} waits for a licensed officer` : `${count} leads wait for a licensed officer`;
        const body = `${payload.unlicensed} has ${count === 1 ? "it" : "the last one"}. No sequence writes to them until somebody with a license has them.`;
        return { title, body, tag: of(subjectId ?? kind), url };
      }
      return {
        title: count === 1 ? `New lead${place}` : `${count} new leads`,
        body: count === 1 ? `A new lead${place} is ready in Velto.` : `${count} new leads are ready in Velto.`,
        tag: of(subjectId ?? kind),
        url,
      };
    }
    case "activationFailure":
      return {
        title: "Application activation needs attention",
        body: payload.error,
        tag: of(payload.appId),
        url: conditionsLink(payload),
      };
    case "reviewAssigned":
      return {
        title: "Evidence review assigned",
        body: `${payload.conditionTitle} is ready for your review.`,
        tag: of(payload.conditionWorkItemId),
        url: conditionsLink(payload),
      };
    case "reviewOverdue":
      return {
        title: "Evidence review overdue",
        body: `${payload.conditionTitle} is overdue for review.`,
        tag: of(payload.conditionWorkItemId),
        url: conditionsLink(payload),
      };
    case "unassignedLoanRole":
      return {
        title: `Loan needs a ${payload.role}`,
        body: `No eligible ${payload.role} was available for this milestone transition.`,
        tag: of(`${payload.appId}:${payload.role}`),
        url: conditionsLink(payload),
      };
    case "borrowerRevision":
      return {
        title: `Revision requested for ${payload.conditionTitle}`,
        body: payload.feedback,
        tag: of(payload.conditionWorkItemId),
        url: conditionsLink(payload),
      };
    case "pricingApproval":
      return {
        title: "Pricing approval update",
        body: `Pricing approval is ${payload.status}.`,
        tag: of(payload.appId),
        url: conditionsLink(payload),
      };
    case "tridDeadline":
      return {
        title: "TRID deadline update",
        body: `The disclosure deadline is ${payload.status}.`,
        tag: of(payload.appId),
        url: conditionsLink(payload),
      };
    case "loanOperationalFailure":
      return {
        title: "Loan operation needs attention",
        body: `[${payload.code}] ${payload.message}`,
        tag: of(`${payload.appId}:${payload.code}`),
        url: conditionsLink(payload),
      };
    default:
      return kind satisfies never;
  }
}

/** The text that a search in the inbox looks through. */
export function notificationSearchText(notification: Rendering): string {
  const { title, body } = renderNotification(notification);
  const { payload } = notification;
  const transcription = payload.kind === "voicemail" ? payload.transcription : undefined;
  return [title, body, transcription].filter(Boolean).join(" ").toLocaleLowerCase();
}

function inboxLink(notificationId: string | undefined): string {
  return `/inbox?${notificationId ? `notificationId=${encodeURIComponent(notificationId)}` : "notifications=true"}`;
}

interface LoanName {
  teamIdentifier?: string | undefined;
  loanNumber?: number | undefined;
}

const keyOf = (teamIdentifier: string, loanNumber: string | number) =>
  formatLoanKey({ teamIdentifier, loanNumber: String(loanNumber) });

function loanLink({ teamIdentifier, loanNumber }: LoanName, place: string): string {
  if (!teamIdentifier || loanNumber === undefined) return "/my-loans";
  return `/loans/${keyOf(teamIdentifier, loanNumber)}${place}`;
}

const conditionsLink = (loan: LoanName) => loanLink(loan, "/conditions");

/**
 * The page that a click opens. A loan's conditions have no page of their own: notifications about a document open the
 * document, all others the loan.
 */
export function notificationLink(notification: Rendering): string {
  const { payload, subjectId } = notification;
  const isUnread = payload.kind === "loanOperationalFailure" && payload.code.startsWith("DOCUMENT_");
  const isAboutDocument = payload.kind === "reviewAssigned" || isUnread;
  const document = isAboutDocument && subjectId;
  const place = document ? `/documents?${new URLSearchParams({ openDocument: document })}` : "";
  return renderNotification(notification).url.replace(/\/conditions$/, place);
}
