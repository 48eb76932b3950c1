import { BubbleTextSix16 } from "@velto/ui/components/icons/16px/bubble-text-six";
import { Flow16 } from "@velto/ui/components/icons/16px/flow";
import { FocusSquare16 } from "@velto/ui/components/icons/16px/focus-square";
import { InboxTray16 } from "@velto/ui/components/icons/16px/inbox-tray";
import { PeopleGroupOne16 } from "@velto/ui/components/icons/16px/people-group-one";
import { Telephone16 } from "@velto/ui/components/icons/16px/telephone16";
import type { Icon } from "@velto/ui/components/icons/create-icon";
import type { AppColor } from "@velto/utils/app-color";
import { getInitials } from "@/lib/names/initials";
import { colorOfPerson } from "@/lib/names/member-color";
import { getSmallIcon } from "@/components/icons/small-icon";

export interface FinderItem {
  label: string;
  /** The second line; searched too. */
  description: string;
  /** Where it leads, and what tells it from the others. */
  href: string;
  media: { type: "icon"; icon?: Icon } | { type: "avatar"; color: AppColor; initials: string };
}

interface Offer {
  companyName: string;
  userName: string;
  /** The company's sequences are open to administrators alone. */
  mayAdminister: boolean;
}

/** Screens that the finder always offers. */
export function getFinderItems({ companyName, userName, mayAdminister }: Offer): FinderItem[] {
  const screen = (owner: string, label: string, href: string, icon: Icon): FinderItem => ({
    label,
    description: `${owner} / ${label}`,
    href,
    media: { type: "icon", icon },
  });
  return [
    screen(userName, "Messages", "/inbox?tab=messages", BubbleTextSix16),
    screen(userName, "Calls", "/calls", Telephone16),
    screen(userName, "Inbox", "/inbox", InboxTray16),
    screen(userName, "My Loans", "/my-loans", FocusSquare16),
    ...(mayAdminister ? [screen(companyName, "Sequences", "/sequences", Flow16)] : []),
  ];
}

const personMedia = (name: string, colorId?: string): FinderItem["media"] => ({
  type: "avatar",
  color: colorOfPerson({ email: colorId }),
  initials: getInitials(name),
});

export const loanItem = (loan: { identifier: string; borrowerName: string; email?: string }): FinderItem => ({
  label: loan.borrowerName,
  description: `Loans / ${loan.identifier}`,
  href: `/loans/${loan.identifier}`,
  media: personMedia(loan.borrowerName, loan.email || loan.borrowerName),
});

/** Nothing for a loan that can't be opened, because its key is missing. */
export const favoriteItems = (favorite: { appIdentifier?: string; name: string; email?: string }): FinderItem[] =>
  favorite.appIdentifier
    ? [
        {
          label: favorite.name,
          description: "Favorite",
          href: `/loans/${favorite.appIdentifier}`,
          media: personMedia(favorite.name, favorite.email),
        },
      ]
    : [];

export const teamItem = (
  team: { name: string; identifier: string; icon: { type: "emoji" } | { type: "icon"; title: string } },
  companyName: string,
): FinderItem => ({
  label: team.name,
  description: `${companyName} / ${team.name}`,
  href: `/teams/${team.identifier}`,
  media: { type: "icon", icon: team.icon.type === "icon" ? getSmallIcon(team.icon.title) : PeopleGroupOne16 },
});
