import { api } from "@velto/backend/convex/_generated/api";
import { useFastQuery } from "@/lib/data/queries";

/** Conversations and calls that wait unread in the member's inbox. */
export const useInboxUnreadCount = (): number => useFastQuery(api.inbox.getUnreadCount);
