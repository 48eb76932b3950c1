import { api } from "@velto/backend/convex/_generated/api";
import { useEffect } from "react";
import { takeKeptNotes } from "@/components/editors/kept-notes";
import { convex } from "@/lib/data/backend-client";
import { followBackendClock } from "@/lib/data/backend-clock";
import { sendOutbox } from "@/lib/data/outbox";
import { useFastQuery } from "@/lib/data/queries";

/** Sends what this member changed before the program ended without a line. */
export function Outbox() {
  const { _id: member } = useFastQuery(api.organizationMemberships.getSelf);
  useEffect(() => {
    const notes = takeKeptNotes();
    if (notes.length > 0)
      void import("@/components/editors/send-kept-notes").then(({ sendKeptNotes }) =>
        sendKeptNotes(convex, api.loanNotes, notes),
      );
    return sendOutbox();
  }, [member]);
  useEffect(followBackendClock, []);
  return null;
}
