import { Empty, EmptyDescription, EmptyHeader } from "@velto/ui/components/empty";
import { VeltoWordmark } from "@velto/ui/components/velto-wordmark";

export function WorkspaceLoading() {
  return (
    // On the ground of the frame that follows: a white window would flash at every start.
    <div className="flex h-dvh bg-shell text-white">
      <Empty aria-live="polite" className="dark">
        <EmptyHeader>
          <VeltoWordmark aria-hidden />
          <EmptyDescription>Loading your workspace…</EmptyDescription>
        </EmptyHeader>
      </Empty>
    </div>
  );
}
