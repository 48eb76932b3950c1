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
import type { NotificationRow } from "../data/notification-caches";
import { useNotificationActions } from "./use-notification-actions";

/** One menu for all rows: thirty of them would keep the list from opening at once. */
const menu = createMenuHandle<NotificationRow>();

export function NotificationMenuTrigger({ notification }: { notification: NotificationRow }) {
  return (
    <MenuTrigger
      handle={menu}
      payload={notification}
      render={<Button variant="ghost" size="icon-sm" aria-label="More actions" />}
    >
      <CentralDotsHorizontal16 />
    </MenuTrigger>
  );
}

export function NotificationMenu({ onError }: { onError: (message: string) => void }) {
  return (
    <MenuRoot handle={menu}>
      {({ payload }) => (
        <MenuPortal>
          <MenuPositioner align="end">
            <MenuPopup>{payload && <Actions notification={payload} onError={onError} />}</MenuPopup>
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
