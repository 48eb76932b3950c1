import { api } from "@velto/backend/convex/_generated/api";
import { HoverLink } from "@/components/inputs/hover-link";
import { useQuery } from "@/lib/data/queries";

/** A mailbox's sign-in can end at its provider without notice, and nobody misses letters that don't arrive. */
export function SilentMailboxes() {
  const accounts = useQuery(api.accountConnections.list, {}) ?? [];
  const working = new Set(accounts.flatMap(({ isResting, username }) => (isResting ? [] : [username])));
  const silent = accounts.filter(
    ({ isResting, status, username }) => isResting && status !== "CONNECTING" && !working.has(username),
  );
  if (silent.length === 0) return null;
  return (
    <p className="px-1 text-xs text-muted-foreground">
      {`Emails to ${silent.map(({ username }) => username).join(" and ")} no longer arrive here. `}
      <HoverLink
        href="/settings/connected-accounts"
        className="whitespace-nowrap text-foreground underline underline-offset-2"
      >
        Reconnect
      </HoverLink>
    </p>
  );
}
