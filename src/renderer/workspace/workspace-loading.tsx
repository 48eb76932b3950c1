import { Empty, EmptyDescription, EmptyHeader } from "@velto/ui/components/empty";
import { VeltoWordmark } from "@velto/ui/components/velto-wordmark";

export function WorkspaceLoading() {
  return (
    <Empty aria-live="polite" className="h-dvh">
      <EmptyHeader>
        <VeltoWordmark aria-hidden />
        <EmptyDescription>Loading your workspace…</EmptyDescription>
      </EmptyHeader>
    </Empty>
  );
}
