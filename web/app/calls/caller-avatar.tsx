import { Avatar, AvatarFallback, type AvatarProps } from "@velto/ui/components/avatar";
import { Telephone16 } from "@velto/ui/components/icons/16px/telephone16";
import { getInitials } from "@/lib/names/initials";
import { colorOf } from "@/lib/names/member-color";

interface CallerAvatarProps extends Pick<AvatarProps, "size"> {
  /** Decides the colour. */
  id: string;
  name: string;
}

/** A caller's initials, or a telephone when only the number is known. */
export function CallerAvatar({ id, name, size }: CallerAvatarProps) {
  const isNumber = name === "" || name.startsWith("(");
  return (
    <Avatar color={colorOf(id)} size={size}>
      <AvatarFallback icon={isNumber ? <Telephone16 className="size-3/5" /> : undefined}>
        {getInitials(name)}
      </AvatarFallback>
    </Avatar>
  );
}
