import type { FulfillmentRoute } from "@velto/conditions/model";
import { REVIEWER_ROLE_LABELS } from "@velto/conditions/review-policy";
import { Checkmark } from "@velto/ui/components/icons/16px/checkmark";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { PersonTwo16 } from "@velto/ui/components/icons/16px/person-two";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import {
  createMenuHandle,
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
import { cn } from "@velto/ui/lib/parts/cn";
import { createContext, type ReactNode, use, useState } from "react";

export interface ManualReviewRequest {
  routeKey: string;
  /** Null removes the review. */
  roles: string[] | null;
}

interface ManualReviewScope {
  /** Stores a changed review; undefined where the flow is read-only. */
  change: ((request: ManualReviewRequest) => Promise<void>) | undefined;
  /** The single menu that all connectors of the flow open. */
  menu: ReturnType<typeof createMenuHandle<string>>;
}
const ManualReviewContext = createContext<ManualReviewScope | null>(null);

/** The size of the words on the connector. */
export const REVIEW_LABEL = { width: 122, height: 24 };

interface ManualReviewsProps {
  routes: readonly FulfillmentRoute[];
  onManualReviewChange: ManualReviewScope["change"];
  children: ReactNode;
}

/**
 * The menu for the reviews of a flow. It is rendered beside the drawing and follows the route for which it was opened,
 * so it stays open when the drawing changes and when a review is added or removed.
 */
export function ManualReviews({ routes, onManualReviewChange: change, children }: ManualReviewsProps) {
  const [menu] = useState(() => createMenuHandle<string>());
  return (
    <ManualReviewContext value={{ change, menu }}>
      {children}
      <MenuRoot handle={menu}>
        {({ payload }) => {
          const route = routes.find(({ key }) => key === payload);
          return (
            <MenuPortal>
              <MenuPositioner disableAnchorTracking={false}>
                <MenuPopup className="min-w-52">
                  {route?.manualReview ? <ReviewerItems route={route} /> : route && <AddItems route={route} />}
                </MenuPopup>
              </MenuPositioner>
            </MenuPortal>
          );
        }}
      </MenuRoot>
    </ManualReviewContext>
  );
}

/** On a route's way to the end: its review, or a button to add one. */
export function ManualReviewTrigger({ route: { key, manualReview } }: { route: FulfillmentRoute }) {
  return (
    <MenuTrigger
      handle={use(ManualReviewContext)?.menu}
      payload={key}
      aria-label={manualReview ? `${manualReview.title} required` : "Add step after route"}
      style={manualReview && REVIEW_LABEL}
      className={cn(
        "group/review flex cursor-default items-center justify-center rounded-full text-xs font-medium outline-none select-none focus-visible:ring-2 focus-visible:ring-ring",
        manualReview ? "gap-1.5 bg-app-yellow-muted text-app-yellow-muted-foreground ring-1 ring-background" : "size-6",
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
  );
}

/** A dot on the line that becomes a button when the pointer comes near. */
function AddMark() {
  return (
    <span className="flex size-2.5 items-center justify-center overflow-hidden rounded-full bg-app-green text-white transition-[width,height] duration-150 ease-kit group-hover/label:size-6 group-focus-visible/review:size-6 group-data-popup-open/review:size-6 motion-reduce:transition-none">
      <Plus className="size-3.5 shrink-0 opacity-0 group-hover/label:opacity-100 group-focus-visible/review:opacity-100 group-data-popup-open/review:opacity-100" />
    </span>
  );
}

function ReviewerItems({ route: { key: routeKey, manualReview } }: { route: FulfillmentRoute }) {
  const change = use(ManualReviewContext)?.change;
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
  const change = use(ManualReviewContext)?.change;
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
