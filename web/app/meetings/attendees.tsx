import { Avatar, AvatarFallback } from "@velto/ui/components/avatar";
import { Fragment } from "react";
import { getInitials } from "@/lib/names/initials";
import { colorOfPerson } from "@/lib/names/member-color";
import type { Attendee } from "./meeting-utils";

/** People in a row, each with a face. */
export const Attendees = ({ people, separator }: { people: readonly Attendee[]; separator: string }) =>
  people.map(({ email, name }, index) => (
    <Fragment key={email}>
      <span className="inline-flex max-w-full min-w-0 items-center gap-1.5">
        {index > 0 && separator && <span aria-hidden="true">{separator}</span>}
        <span aria-hidden="true" className="flex size-4 shrink-0">
          <Avatar color={colorOfPerson({ email })}>
            <AvatarFallback>{getInitials(name)}</AvatarFallback>
          </Avatar>
        </span>
        <span className="truncate">{name}</span>
      </span>
    </Fragment>
  ));
