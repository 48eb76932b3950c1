import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import type { RouteProps } from "@/lib/navigation/routes";
import { NewChatBootstrapper } from "./chat/new-chat-bootstrapper";
import { ChatRoute, ChatRouteSkeleton, SavedChat } from "./chat/saved-chat";

/** The layout shows the draft; this page sees to it that there is one. */
export const NewChatPage = preloadable(function NewChatPage() {
  return (
    <Suspense>
      <NewChatBootstrapper />
    </Suspense>
  );
});

export const ChatPage = preloadable(function ChatPage({ params }: Pick<RouteProps, "params">) {
  const id = String(params["chatId"]);
  return (
    <Suspense fallback={<ChatRouteSkeleton />}>
      <ChatRoute chatId={id}>
        <PreloadBoundary preloads={[queryPreload(api.chats.get, { id })]}>
          <SavedChat key={id} chatId={id} />
        </PreloadBoundary>
      </ChatRoute>
    </Suspense>
  );
});
