import type { FulfillmentRoute } from "@velto/conditions/model";
import { REVIEWER_ROLE_LABELS } from "@velto/conditions/review-policy";
import { Checkmark } from "@velto/ui/components/icons/16px/checkmark";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { PersonTwo16 } from "@velto/ui/components/icons/16px/person-two";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import {
  MenuCheckboxItem,
  MenuCheckboxItemIndicator,
  MenuGroup,
  MenuGroupLabel,
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { cn } from "@velto/ui/lib/cn";
import { createContext, use } from "react";

export interface ManualReviewRequest {
  routeKey: string;
  /** Null takes the review away. */
  roles: string[] | null;
}

/** Stores another review; missing where the flow is only looked at. */
export const ManualReviewContext = createContext<((request: ManualReviewRequest) => Promise<void>) | undefined>(
  undefined,
);

/** The size of the words on the connector. */
export const REVIEW_LABEL = { width: 122, height: 24 };

/**
 * What stands on a route's way to the end: its review, or a place to add one. Both open from one button, so that the menu
 * stays open and the focus has a place when the one becomes the other.
 */
export function ManualReviewMenu({ route }: { route: FulfillmentRoute }) {
  const { manualReview } = route;
  return (
    <MenuRoot>
      <MenuTrigger
        aria-label={manualReview ? `${manualReview.title} required` : "Add step after route"}
        style={manualReview && REVIEW_LABEL}
        className={cn(
          "group/review flex cursor-default items-center justify-center rounded-full text-xs font-medium outline-none select-none focus-visible:ring-2 focus-visible:ring-ring",
          manualReview
            ? "gap-1.5 bg-app-yellow-muted text-app-yellow-muted-foreground ring-1 ring-background"
            : "size-6",
        )}
      >
        {manualReview ? (
          <>
            <PersonTwo16 className="size-3.5" /> Manual Review
          </>
        ) : (
          <AddMark />
        )}
      </MenuTrigger>
      <MenuPortal>
        <MenuPositioner disableAnchorTracking={false}>
          <MenuPopup className="min-w-52">
            {manualReview ? <ReviewerItems route={route} /> : <AddItems route={route} />}
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}

/** A dot on the line that becomes a button when somebody comes near. */
function AddMark() {
  return (
    <span className="flex size-2.5 items-center justify-center overflow-hidden rounded-full bg-app-green text-white transition-[width,height] duration-150 ease-kit group-hover/label:size-6 group-focus-visible/review:size-6 group-data-popup-open/review:size-6 motion-reduce:transition-none">
      <Plus className="size-3.5 shrink-0 opacity-0 group-hover/label:opacity-100 group-focus-visible/review:opacity-100 group-data-popup-open/review:opacity-100" />
    </span>
  );
}

function ReviewerItems({ route: { key: routeKey, manualReview } }: { route: FulfillmentRoute }) {
  const change = use(ManualReviewContext);
  const roles = manualReview?.approvalPolicy.roles ?? [];
  const updateReviewer = (role: string, isTicked: boolean) => {
    const next = isTicked ? [...roles, role] : roles.filter((each) => each !== role);
    if (next.length > 0) void change?.({ routeKey, roles: next });
  };
  return (
    <>
      <MenuGroup>
        <MenuGroupLabel>Possible Reviewers</MenuGroupLabel>
        {Object.entries(REVIEWER_ROLE_LABELS).map(([role, label]) => {
          const isTicked = roles.includes(role);
          return (
            <MenuCheckboxItem
              key={role}
              checked={isTicked}
              disabled={!change || (isTicked && roles.length === 1)}
              onCheckedChange={(checked) => updateReviewer(role, checked)}
            >
              <MenuCheckboxItemIndicator>
                <Checkmark className="size-4" />
              </MenuCheckboxItemIndicator>
              <MenuLabel>{label}</MenuLabel>
            </MenuCheckboxItem>
          );
        })}
      </MenuGroup>
      <MenuSeparator />
      <MenuItem danger disabled={!change} onClick={() => void change?.({ routeKey, roles: null })}>
        <Cross />
        <MenuLabel>Remove Manual Review</MenuLabel>
      </MenuItem>
    </>
  );
}

function AddItems({ route: { key: routeKey } }: { route: FulfillmentRoute }) {
  const change = use(ManualReviewContext);
  return (
    <MenuGroup>
      <MenuGroupLabel>Add</MenuGroupLabel>
      <MenuItem disabled={!change} onClick={() => void change?.({ routeKey, roles: ["processor", "underwriter"] })}>
        <PersonTwo16 />
        <MenuLabel>Manual Review</MenuLabel>
      </MenuItem>
    </MenuGroup>
  );
}
