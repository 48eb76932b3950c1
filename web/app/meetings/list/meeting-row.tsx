import { CalendarOne16 } from "@velto/ui/components/icons/16px/calendar-one";
import { Item, ItemContent, ItemDescription, ItemMedia, ItemTitle } from "@velto/ui/components/item";
import { cn } from "@velto/ui/lib/parts/cn";
import { Link } from "@/lib/navigation/link";
import { Attendees } from "../attendees";
import { type Meeting, meetingAttendees, meetingTime, meetingTitle } from "../meeting-utils";
import { isPending } from "../use-selected-meeting";

interface MeetingRowProps {
  meeting: Meeting;
  selected: boolean;
  href: string;
  onSelect: () => void;
}

export function MeetingRow({ meeting, selected, href, onSelect }: MeetingRowProps) {
  const { event } = meeting;
  // An appointment can't be opened before it is stored.
  const isSaving = isPending(meeting);
  const link = (
    <Link
      href={href}
      replace
      scroll={false}
      onNavigate={(navigation) => {
        navigation.preventDefault();
        onSelect();
      }}
    />
  );
  return (
    <Item
      size="sm"
      variant="row"
      className={cn("items-start", isSaving && "opacity-64")}
      aria-busy={isSaving || undefined}
      aria-current={selected ? "true" : undefined}
      render={isSaving ? undefined : link}
    >
      <ItemMedia className="flex size-8 items-center justify-center rounded-lg bg-muted text-muted-foreground">
        <CalendarOne16 />
      </ItemMedia>
      <ItemContent className="min-w-0 gap-0">
        <ItemTitle className="w-full">
          <span className={cn("truncate", event.is_cancelled && "text-muted-foreground line-through")}>
            {meetingTitle(event)}
          </span>
        </ItemTitle>
        <ItemDescription>{meetingTime(event)}</ItemDescription>
        <div className="text-xs text-muted-foreground">
          <Attendees people={meetingAttendees(meeting)} dot="•" />
        </div>
      </ItemContent>
    </Item>
  );
}
