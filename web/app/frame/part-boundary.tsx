import { type ComponentType, Fragment, type ReactNode } from "react";
import { ErrorBoundary } from "react-error-boundary";
import { forgetFailures, useRecoveries } from "@/lib/data/query-client";
import { useRouter, useRouterState } from "@/lib/navigation/router-context";
import { RouteError } from "./route-error";

interface PartBoundaryProps {
  /** Stands in for a part that has failed; without it the failure shows, with a way to try again. */
  otherwise?: ReactNode;
  /** Around the failure that shows: what gives the part its place, as the inspector its column. */
  frame?: ComponentType<{ children?: ReactNode }>;
  /** The part that the address names: its failure leads on to another page. */
  isPage?: boolean;
  children?: ReactNode;
}

/** One part of the main layout: when it fails, the others stay. */
export function PartBoundary({ otherwise, frame: Frame = Fragment, isPage, children }: PartBoundaryProps) {
  // "Try Again" in one part arrives anew, and has the others try again too.
  const arrival = useRouterState();
  const router = useRouter();
  const recoveries = useRecoveries();
  return (
    <ErrorBoundary
      resetKeys={[arrival, recoveries]}
      fallbackRender={({ error, resetErrorBoundary }) =>
        otherwise ?? (
          <Frame>
            <RouteError
              error={error}
              isPage={isPage}
              reset={() => {
                forgetFailures();
                void router.refresh();
                resetErrorBoundary();
              }}
            />
          </Frame>
        )
      }
    >
      {children}
    </ErrorBoundary>
  );
}
