import type { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback, AvatarImage } from "@velto/ui/components/avatar";
import type { FunctionReturnType } from "convex/server";
import { getInitials } from "@/lib/names/initials";
import { colorOf } from "@/lib/names/member-color";
import { useMemberPicture } from "@/lib/names/member-pictures";

type Member = FunctionReturnType<typeof api.organizationMemberships.list>[number];

export function loanOfficerName(member: Pick<Member, "user"> | undefined): string {
  if (!member) return "Unassigned";
  const { firstName, lastName, email } = member.user;
  return `${firstName} ${lastName}`.trim() || email;
}

export function LoanOfficerAvatar({ member }: { member: Pick<Member, "_id" | "user"> | undefined }) {
  const picture = useMemberPicture(member?._id) ?? member?.user.image;
  return (
    <Avatar aria-hidden="true" color={member ? colorOf(member._id) : "gray"} className="size-4">
      {picture && <AvatarImage src={picture} />}
      <AvatarFallback>{member ? getInitials(loanOfficerName(member)) : "??"}</AvatarFallback>
    </Avatar>
  );
}
