import { formatPhone } from "@velto/utils/phone";
import { Avatar, AvatarFallback } from "@velto/ui/components/avatar";
import { BubbleTextSix16 } from "@velto/ui/components/icons/16px/bubble-text-six";
import { EmailOne16 } from "@velto/ui/components/icons/16px/email-one";
import { Telephone16 } from "@velto/ui/components/icons/16px/telephone16";
import { Item, ItemContent, ItemDescription, ItemMedia, ItemTitle } from "@velto/ui/components/item";
import { RowTime } from "@/components/list/row-time";
import { Link } from "@/lib/navigation/link";
import type { Task } from "../data/task-cache";

function iconOf(source: Task["source"]) {
  if (source.kind === "voice_follow_up") return <Telephone16 className="size-3/5" />;
  return source.medium === "email" ? <EmailOne16 className="size-3/5" /> : <BubbleTextSix16 className="size-3/5" />;
}

interface TaskRowProps {
  task: Task;
  selected: boolean;
  href: string;
  onSelect: () => void;
}

export function TaskRow({ task, selected, href, onSelect }: TaskRowProps) {
  return (
    <Item
      size="sm"
      variant="row"
      className="items-start"
      aria-current={selected ? "page" : undefined}
      render={
        <Link
          href={href}
          replace
          scroll={false}
          onNavigate={(event) => {
            event.preventDefault();
            onSelect();
          }}
        />
      }
    >
      <ItemMedia className="pt-0.5">
        <Avatar size="default" color="gray">
          <AvatarFallback icon={iconOf(task.source)} />
        </Avatar>
      </ItemMedia>
      <ItemContent className="min-w-0 gap-0">
        <ItemTitle className="w-full">
          <span className="truncate">{formatPhone(task.contactName)}</span>
          <RowTime date={task.updatedAt} />
        </ItemTitle>
        <ItemDescription className="line-clamp-2 wrap-anywhere">{task.lastMessagePreview}</ItemDescription>
        <p className="truncate text-xs text-muted-foreground">{task.sequenceName}</p>
      </ItemContent>
    </Item>
  );
}
