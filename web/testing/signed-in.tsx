import { QueryClientProvider } from "@tanstack/react-query";
import { ConvexProviderWithAuth, type ConvexReactClient } from "convex/react";
import { type ReactNode, useState } from "react";
import { queryClient } from "@/lib/data/query-client";

const signedIn = { isLoading: false, isAuthenticated: true, fetchAccessToken: async () => "token" };
const useSignedIn = () => signedIn;

interface SignedInProps {
  /** What is called of the backend: `{ mutation }`. */
  backend?: object;
  children?: ReactNode;
}

/** The data around a screen, for a member who is signed in. What it reads is given by `answer`. */
export function SignedIn({ backend, children }: SignedInProps) {
  const [client] = useState(() => ({
    setAuth: (_: unknown, onChange: (isAuthenticated: boolean) => void) => onChange(true),
    clearAuth: () => undefined,
    ...backend,
  }));
  return (
    <QueryClientProvider client={queryClient}>
      <ConvexProviderWithAuth client={client as unknown as ConvexReactClient} useAuth={useSignedIn}>
        {children}
      </ConvexProviderWithAuth>
    </QueryClientProvider>
  );
}
