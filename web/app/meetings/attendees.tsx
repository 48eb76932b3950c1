import { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback, AvatarImage } from "@velto/ui/components/avatar";
import { DottedRow } from "@/components/dotted-row";
import { useQuery } from "@/lib/data/queries";
import { getInitials } from "@/lib/names/initials";
import { colorOf, colorOfPerson } from "@/lib/names/member-color";
import type { Attendee } from "./meeting-utils";

/** People in a row, each with a picture; members have the same one everywhere. */
export function Attendees({ people, dot }: { people: readonly Attendee[]; dot: "·" | "•" }) {
  const members = useQuery(api.organizationMemberships.list, {}) ?? [];
  return (
    <DottedRow dot={dot}>
      {people.map(({ email, name }) => {
        const member = members.find(({ user }) => user.email === email);
        return (
          <span key={email} className="inline-flex min-w-0 items-center gap-1.5">
            <span aria-hidden="true" className="flex size-4 shrink-0">
              <Avatar color={member ? colorOf(member._id) : colorOfPerson({ email })}>
                {member?.user.image && <AvatarImage src={member.user.image} />}
                <AvatarFallback>{getInitials(name)}</AvatarFallback>
              </Avatar>
            </span>
            <span className="truncate">{name}</span>
          </span>
        );
      })}
    </DottedRow>
  );
}
