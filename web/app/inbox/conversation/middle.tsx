import { Spinner } from "@velto/ui/components/spinner";
import type { ReactNode } from "react";

export const Middle = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-1 flex-col items-center justify-center gap-4">{children}</div>
);

export const LoadingConversation = () => (
  <Middle>
    <output aria-label="Loading Conversation">
      <Spinner />
    </output>
  </Middle>
);
