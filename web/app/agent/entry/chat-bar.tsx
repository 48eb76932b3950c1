import { dynamic } from "@/lib/navigation/dynamic";

/** The latest chats and the way to a new one, for the bottom bar. */
export const ChatBar = dynamic(async () => (await import("../bar/chat-list")).ChatList);
