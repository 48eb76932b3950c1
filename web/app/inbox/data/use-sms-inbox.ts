import { selectInbox } from "@velto/sms/views";
import { useEffect, useState, useSyncExternalStore } from "react";
import { holdPage } from "@/lib/data/hand-over";
import type { SmsViewer } from "./rows";
import { SmsInbox, type SmsInboxInputs } from "./sms-inbox";
import { useSmsMutations } from "./use-sms-mutations";

/** The member's text messages while the inbox is open. */
export function useSmsInbox({ viewer, rows, selected, messages, selectedId }: SmsInboxInputs & { viewer: SmsViewer }) {
  const mutations = useSmsMutations();
  const [inbox] = useState(() => new SmsInbox(viewer.membershipId, mutations));
  useEffect(() => {
    const stop = inbox.start();
    const look = () => inbox.setFocused(document.visibilityState === "visible" && document.hasFocus());
    look();
    document.addEventListener("visibilitychange", look);
    window.addEventListener("focus", look);
    window.addEventListener("blur", look);
    const release = holdPage(() => inbox.isBusy);
    return () => {
      document.removeEventListener("visibilitychange", look);
      window.removeEventListener("focus", look);
      window.removeEventListener("blur", look);
      stop();
      release();
    };
  }, [inbox]);
  useEffect(() => {
    inbox.update({ rows, selected, messages, selectedId });
  }, [inbox, rows, selected, messages, selectedId]);
  const context = useSyncExternalStore(
    (listener) => {
      const subscription = inbox.actor.subscribe(listener);
      return () => subscription.unsubscribe();
    },
    () => inbox.actor.getSnapshot().context,
  );
  const error = useSyncExternalStore(inbox.subscribe, () => inbox.error);
  const { actor, dispatch, changeDraft, onViewingChange, clearError } = inbox;
  return { view: selectInbox({ context }), actor, dispatch, changeDraft, onViewingChange, clearError, error };
}
export type SmsInboxBinding = ReturnType<typeof useSmsInbox>;
