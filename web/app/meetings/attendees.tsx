import { Avatar, AvatarFallback } from "@velto/ui/components/avatar";
import { DottedRow } from "@/components/dotted-row";
import { getInitials } from "@/lib/names/initials";
import { colorOfPerson } from "@/lib/names/member-color";
import type { Attendee } from "./meeting-utils";

/** People in a row, each with a face. */
export const Attendees = ({ people, dot }: { people: readonly Attendee[]; dot: "·" | "•" }) => (
  <DottedRow dot={dot}>
    {people.map(({ email, name }) => (
      <span key={email} className="inline-flex min-w-0 items-center gap-1.5">
        <span aria-hidden="true" className="flex size-4 shrink-0">
          <Avatar color={colorOfPerson({ email })}>
            <AvatarFallback>{getInitials(name)}</AvatarFallback>
          </Avatar>
        </span>
        <span className="truncate">{name}</span>
      </span>
    ))}
  </DottedRow>
);
