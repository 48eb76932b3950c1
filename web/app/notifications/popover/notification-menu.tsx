import { Button } from "@velto/ui/components/button";
import { CentralDotsHorizontal16 } from "@velto/ui/components/icons/16px/dots-horizontal";
import {
  createMenuHandle,
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { useRef } from "react";
import type { NotificationRow } from "../data/notification-caches";
import { useNotificationActions } from "./use-notification-actions";

/** One menu for all rows: a menu for each would delay the list's opening. */
const menu = createMenuHandle<NotificationRow>();
const TRIGGER = "notification-menu-trigger";

export function NotificationMenuTrigger({ notification }: { notification: NotificationRow }) {
  return (
    <MenuTrigger
      handle={menu}
      payload={notification}
      render={<Button data-slot={TRIGGER} variant="ghost" size="icon-sm" aria-label="More actions" />}
    >
      <CentralDotsHorizontal16 />
    </MenuTrigger>
  );
}

const triggers = () => [...document.querySelectorAll<HTMLElement>(`[data-slot="${TRIGGER}"]`)];

export function NotificationMenu({ onError }: { onError: (message: string) => void }) {
  const opened = useRef({ trigger: document.body, place: 0 });
  /** The action may have removed its row: the next row, now in its place, gets the focus. */
  const returnFocus = () => {
    const { trigger, place } = opened.current;
    return trigger.isConnected || (triggers().at(place) ?? triggers().at(-1) ?? true);
  };
  return (
    <MenuRoot
      handle={menu}
      onOpenChange={(isOpen, { trigger }) => {
        if (isOpen && trigger instanceof HTMLElement) opened.current = { trigger, place: triggers().indexOf(trigger) };
      }}
    >
      {({ payload }) => (
        <MenuPortal>
          <MenuPositioner align="end">
            <MenuPopup finalFocus={returnFocus}>
              {payload && <Actions notification={payload} onError={onError} />}
            </MenuPopup>
          </MenuPositioner>
        </MenuPortal>
      )}
    </MenuRoot>
  );
}

interface ActionsProps {
  notification: NotificationRow;
  onError: (message: string) => void;
}

function Actions({ notification, onError }: ActionsProps) {
  const { isUnread, markRead, archive } = useNotificationActions(notification, onError);
  return (
    <>
      <MenuItem onClick={() => markRead(isUnread)}>
        <MenuLabel>{isUnread ? "Mark Read" : "Mark Unread"}</MenuLabel>
      </MenuItem>
      <MenuItem onClick={archive}>
        <MenuLabel>Archive</MenuLabel>
      </MenuItem>
    </>
  );
}
