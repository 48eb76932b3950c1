import type { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback, AvatarImage } from "@velto/ui/components/avatar";
import { Item, ItemActions, ItemContent, ItemDescription, ItemMedia, ItemTitle } from "@velto/ui/components/item";
import type { FunctionReturnType } from "convex/server";
import type { ReactNode } from "react";
import { VirtualList } from "@/components/list/virtual-list";
import { getInitials } from "@/lib/names/initials";
import { colorOf } from "@/lib/names/member-color";

export type Member = FunctionReturnType<typeof api.organizationMemberships.list>[number];

/** The name under which administrators see a member; the address if there is no name. */
export const getDisplayName = ({ fullName, user }: Pick<Member, "fullName" | "user">): string =>
  `${user.firstName} ${user.lastName}`.trim() || fullName || user.email;

interface MemberListProps {
  members: readonly Member[];
  className?: string;
  children: (member: Member) => ReactNode;
}

/** Renders only the rows in view: companies have hundreds of members. */
export const MemberList = ({ members, ...props }: MemberListProps) => (
  <VirtualList isForm rows={members} keyOf={({ _id }) => _id} rowHeight={62} {...props} />
);

/** A member with the available actions. */
export function MemberItem({ member, children }: { member: Member; children: ReactNode }) {
  const name = getDisplayName(member);
  return (
    <Item size="xs" className="py-2.5">
      <ItemMedia>
        <Avatar size="default" color={colorOf(member._id)}>
          {member.user.image && <AvatarImage src={member.user.image} />}
          <AvatarFallback>{getInitials(name)}</AvatarFallback>
        </Avatar>
      </ItemMedia>
      <ItemContent className="basis-36">
        <ItemTitle>
          <span className="truncate">{name}</span>
        </ItemTitle>
        <ItemDescription className="line-clamp-1 break-all">{member.user.email}</ItemDescription>
      </ItemContent>
      <ItemActions className="ms-auto">{children}</ItemActions>
    </Item>
  );
}
