import { Empty, EmptyDescription, EmptyHeader } from "@velto/ui/components/empty";
import { VeltoWordmark } from "@velto/ui/components/velto-wordmark";
import { WindowGround } from "./window-ground";

export function WorkspaceLoading() {
  return (
    // On the background of the frame that follows: a white window would flash at every start.
    <WindowGround>
      <Empty role="status">
        <EmptyHeader>
          <VeltoWordmark aria-hidden />
          <EmptyDescription>Loading your workspace…</EmptyDescription>
        </EmptyHeader>
      </Empty>
    </WindowGround>
  );
}
