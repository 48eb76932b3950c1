import type { LiveValue } from "@velto/ui/hooks/use-orb-level";
import { CallDuration } from "../panel/call-duration";
import { CallOrb } from "../panel/call-orb";
import type { CallDetails } from "../panel/call-details";

interface CallListButtonProps extends Pick<CallDetails, "name" | "status" | "orbState"> {
  contactId: string;
  level: LiveValue | undefined;
  connectedAt: number | undefined;
}

/** A call in the bar: who it is, and for how long. */
export function CallListButton({ name, status, orbState, contactId, level, connectedAt }: CallListButtonProps) {
  return (
    <>
      <CallOrb {...{ name, contactId, status, level }} state={orbState} tipSide="left" />
      <span className="max-w-36 truncate">{name}</span>
      {connectedAt !== undefined && <CallDuration startedAt={connectedAt} />}
    </>
  );
}
