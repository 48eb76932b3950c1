import { Avatar, AvatarFallback } from "@velto/ui/components/avatar";
import { Item, ItemContent, ItemDescription, ItemMedia, ItemTitle } from "@velto/ui/components/item";
import { cn } from "@velto/ui/lib/parts/cn";
import type { ReactElement } from "react";
import { RowTime } from "@/components/list/row-time";
import { getInitials } from "@/lib/names/initials";
import { colorOf } from "@/lib/names/member-color";
import { Link } from "@/lib/navigation/link";

/** More letters than two lines can show. Without a limit a whole e-mail would be laid out for its first lines. */
const SHOWN = 200;

export interface InboxRowContent {
  /** Decides the colour of the initials. */
  colorKey: string;
  title: string;
  preview: string;
  at: number;
  unread: boolean;
  selected: boolean;
  /** The person whose initials are shown. */
  person?: string;
  /** In place of initials. */
  icon?: ReactElement;
  href: string;
}

export function InboxRow({
  colorKey,
  title,
  preview,
  at,
  unread,
  selected,
  person = title,
  icon,
  href,
}: InboxRowContent) {
  return (
    <Item
      size="sm"
      variant="row"
      className="items-start"
      aria-current={selected ? "page" : undefined}
      render={<Link href={href} replace scroll={false} />}
    >
      <ItemMedia className="pt-0.5">
        <Avatar size="default" color={icon ? "gray" : colorOf(colorKey)}>
          <AvatarFallback icon={icon}>{getInitials(person)}</AvatarFallback>
        </Avatar>
      </ItemMedia>
      <ItemContent className="min-w-0 gap-0">
        <ItemTitle className="w-full">
          <span className={cn("truncate", unread && "font-semibold")}>{title}</span>
          {unread && (
            <span data-slot="status-dot" className="size-1.5 shrink-0 rounded-full bg-app-blue">
              <span className="sr-only">Unread</span>
            </span>
          )}
          <RowTime date={at} />
        </ItemTitle>
        <ItemDescription className="line-clamp-2 min-h-[2lh] wrap-anywhere">{preview.slice(0, SHOWN)}</ItemDescription>
      </ItemContent>
    </Item>
  );
}
