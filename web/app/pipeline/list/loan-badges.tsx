import { getPurpose, type LoanPurposeKey } from "@velto/loan/views/filters";
import { avatarVariants } from "@velto/ui/components/avatar";
import { Badge } from "@velto/ui/components/badge";
import { cn } from "@velto/ui/lib/parts/cn";
import type { LoanRow } from "@/lib/records/loan-lists";
import { getInitials } from "@/lib/names/initials";
import { colorOf } from "@/lib/names/member-color";
import { useMemberPicture } from "@/lib/names/member-pictures";
import { useMemberNames } from "@/lib/names/use-member-names";

const PURPOSES: Record<LoanPurposeKey, { full: string; short: string }> = {
  purchase: { full: "Purchase", short: "P" },
  refi: { full: "Rate & Term", short: "RT" },
  refiCashOut: { full: "Cash Out", short: "CO" },
  modification: { full: "Modification", short: "—" },
  other: { full: "Other", short: "—" },
};

interface BadgeText {
  full: string;
  short: string;
  isNarrow: boolean;
}

/** The short form still reads whole to those who don't see it. */
function BadgeWords({ full, short, isNarrow }: BadgeText) {
  if (!isNarrow) return full;
  return (
    <>
      <span aria-hidden="true">{short}</span>
      <span className="sr-only">{full}</span>
    </>
  );
}

export function LoanPurposeBadge({ purpose, isNarrow = false }: { purpose: LoanRow["purpose"]; isNarrow?: boolean }) {
  const key = getPurpose({ purpose });
  if (!key) return <span className="text-muted-foreground">-</span>;
  const text = Object.hasOwn(PURPOSES, key) ? PURPOSES[key] : { full: "Unknown", short: "—" };
  return (
    <Badge color="gray" title={text.full} className="inline-block max-w-full justify-self-start truncate">
      <BadgeWords {...text} isNarrow={isNarrow} />
    </Badge>
  );
}

export function LeadSourceBadge({
  leadProvider,
  isNarrow = false,
  className,
}: {
  leadProvider: LoanRow["leadSource"];
  isNarrow?: boolean;
  className?: string;
}) {
  if (!leadProvider) return <span className={cn("text-muted-foreground", className)}>—</span>;
  const { name, color } = leadProvider;
  const [initial = "?"] = name.trim();
  return (
    <Badge color={color} title={name} className={cn("inline-block max-w-full justify-self-start truncate", className)}>
      <BadgeWords full={name} short={initial.toUpperCase()} isNarrow={isNarrow} />
    </Badge>
  );
}

/** A small avatar in one element: the list draws it with every row that scrolls by. */
export function AssignedLoanOfficer({ loan }: { loan: Pick<LoanRow, "assignedLoanOfficer"> }) {
  const officer = loan.assignedLoanOfficer;
  const nameOf = useMemberNames();
  const picture = useMemberPicture(officer?._id) ?? officer?.image;
  const name = (officer && nameOf(officer._id, officer.name)) || "Unassigned";
  return (
    <span
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the initials are the picture
      role="img"
      aria-label={name}
      title={name}
      className={avatarVariants({
        color: officer ? colorOf(officer._id) : "gray",
        className:
          "size-5 place-items-center justify-self-end bg-(--avatar) text-[0.5625rem] leading-none font-medium text-(--avatar-text,white)",
      })}
    >
      {(officer && getInitials(officer.name)) || "??"}
      {picture && <img src={picture} alt="" className="size-full object-cover" />}
    </span>
  );
}
