import { api } from "@velto/backend/convex/_generated/api";
import { useEffect, useRef } from "react";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { PENDING_CHAT, useAgentChat } from "./chat-context";

/** Sees to it that the member has a draft to write into. */
export function NewChatBootstrapper() {
  const pending = useFastQuery(api.chats.getPending, {});
  const { chatId } = useAgentChat();
  return pending || chatId ? null : <Strap />;
}

export function Strap() {
  const create = useSave(api.chats.create, {
    title: "Couldn't create chat",
    show: (store) =>
      store.setQuery(
        api.chats.getPending,
        {},
        {
          _creationTime: Date.now(),
          _id: PENDING_CHAT as never,
          isPending: true,
          membershipId: "" as never,
          orgId: "" as never,
          pendingUserText: "",
          title: "New Chat",
        },
      ),
  });
  // Drawn twice for a check, it still asks once.
  const isAsked = useRef(false);
  useEffect(() => {
    if (isAsked.current) return;
    isAsked.current = true;
    void create({});
  }, [create]);
  return null;
}
