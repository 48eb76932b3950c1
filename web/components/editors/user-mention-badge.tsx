import { Avatar, AvatarFallback, AvatarImage } from "@velto/ui/components/avatar";
import { preloadable } from "@/lib/data/preloadable";
import { getInitials } from "@/lib/names/initials";
import { colorOf } from "@/lib/names/member-color";
import { userMentionBadgeVariants } from "./user-mention-colors";

const text = (value: unknown): string | undefined => (typeof value === "string" ? value : undefined);

/**
 * Only pictures stored in the text itself. Invitations may hold text by strangers, and loading a picture from its
 * server would tell them who reads it.
 */
const pictureIn = (value: unknown) => (text(value)?.startsWith("data:image/") ? text(value) : undefined);

/** A mentioned member as a chip. */
export const UserMentionBadge = preloadable(function UserMentionBadge({ attrs }: { attrs: Record<string, unknown> }) {
  const id = text(attrs.id) ?? "";
  const name = text(attrs.label) ?? id;
  const picture = pictureIn(attrs.imageUrl);
  const color = colorOf(id);
  return (
    <span
      data-mention=""
      className={`inline-flex items-baseline gap-1 whitespace-nowrap ${userMentionBadgeVariants(color)}`}
    >
      <span aria-hidden="true" className="flex size-3 self-center">
        <Avatar color={color}>
          {picture && <AvatarImage src={picture} />}
          <AvatarFallback>{getInitials(name)}</AvatarFallback>
        </Avatar>
      </span>
      {name}
    </span>
  );
});
