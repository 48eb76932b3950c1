import { api } from "@velto/backend/convex/_generated/api";
import { SendKeyContext } from "@velto/ui/lib/input/send-key";
import { type ReactNode, useLayoutEffect } from "react";
import { useQuery } from "@/lib/data/queries";
import { PicturesContext } from "@/lib/names/member-pictures";
import { UsernamesContext } from "@/lib/names/use-member-names";

/**
 * The member's choices for pointer and links, as attributes of the document, where the style sheet finds them. Every
 * window uses this.
 */
export function PageHabits() {
  const { usePointerCursors, underlineLinks } = useQuery(api.memberPreferences.get) ?? {};
  const habits = [usePointerCursors && "pointer-cursors", underlineLinks && "underlined-links"]
    .filter(Boolean)
    .join(" ");
  useLayoutEffect(() => {
    document.documentElement.dataset["habits"] = habits;
  }, [habits]);
  return null;
}

const FULL_NAMES: ReadonlyMap<string, string> = new Map();

/** What the member has chosen for the whole workspace. Until it is known, screens use the defaults. */
export function MemberHabits({ children }: { children?: ReactNode }) {
  const { displayNames, sendMessagesOn } = useQuery(api.memberPreferences.get) ?? {};
  const members = useQuery(api.organizationMemberships.list, {}) ?? [];
  const usernames =
    displayNames === "username" ? new Map(members.map(({ _id, user }) => [_id as string, user.username])) : FULL_NAMES;
  const pictures = new Map(members.map(({ _id, user }) => [_id as string, user.image]));
  return (
    <SendKeyContext value={sendMessagesOn === "cmd+enter" ? "mod+enter" : "enter"}>
      <UsernamesContext value={usernames}>
        <PicturesContext value={pictures}>
          <PageHabits />
          {children}
        </PicturesContext>
      </UsernamesContext>
    </SendKeyContext>
  );
}
