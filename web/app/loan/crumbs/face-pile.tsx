import { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback, AvatarImage } from "@velto/ui/components/avatar";
import { Tip, TipPopup, TipProvider, TipTrigger } from "@velto/ui/components/tip";
import { titleWords } from "@velto/utils/title";
import { useFastQuery } from "@/lib/data/queries";
import { getInitials } from "@/lib/names/initials";
import { colorOf } from "@/lib/names/member-color";
import { memberName } from "@/lib/names/member-name";
import { useMemberNames } from "@/lib/names/use-member-names";
import { usePresence } from "./use-presence";

/** Who has the loan open now; the member's own face stands at the right end. */
export function FacePile({ loanKey }: { loanKey: string }) {
  const { loan } = useFastQuery(api.loans.workspace, { loanKey });
  const self = useFastQuery(api.organizationMemberships.getSelf, {});
  const members = useFastQuery(api.organizationMemberships.list, {});
  const nameOf = useMemberNames();
  const present = usePresence(loan._id, self._id);
  const faces = present.toSorted((a, b) => Number(b.userId === self._id) - Number(a.userId === self._id));
  return (
    <TipProvider delay={0}>
      <ul
        aria-label="On this loan now"
        // However many there are, they leave the badges their room: the faces lie closer over one another.
        className="group/faces ms-auto hidden max-w-32 shrink-0 flex-row-reverse items-center transition-[max-width] duration-300 hover:max-w-64 motion-reduce:transition-none md:flex"
      >
        {faces.map(({ userId, name: known, image }) => {
          const member = members.find(({ _id }) => _id === userId);
          const fullName = (member ? memberName(member) : known) || "??";
          const name = nameOf(userId, fullName);
          const role = member?.role.replace(/^org:/, "") ?? "loan_officer";
          return (
            <li
              key={userId}
              className="relative -ms-2 flex min-w-0 justify-end transition-[margin,translate,opacity,scale,filter] duration-300 group-hover/faces:ms-1 first:shrink-0 last:ms-0 last:shrink-0 hover:z-10 hover:-translate-y-0.5 starting:scale-90 starting:opacity-0 starting:blur-sm motion-reduce:transition-none"
            >
              <Tip>
                <TipTrigger aria-label={name} className="block shrink-0 rounded-full">
                  <Avatar color={colorOf(userId)} className="size-7 ring-2 ring-background md:size-8">
                    <AvatarImage src={member?.user.image ?? image} />
                    <AvatarFallback>{getInitials(fullName)}</AvatarFallback>
                  </Avatar>
                </TipTrigger>
                <TipPopup side="bottom">
                  {name}
                  <div className="text-[0.6875rem] text-white/60">{titleWords(role)}</div>
                </TipPopup>
              </Tip>
            </li>
          );
        })}
      </ul>
    </TipProvider>
  );
}
