import { Button } from "@velto/ui/components/button";
import { VeltoWordmark } from "@velto/ui/components/velto-wordmark";

interface SignInPageProps {
  pending?: boolean;
  error?: string;
  onSignIn?: () => void;
}

export const SignInPage = ({ pending, error, onSignIn }: SignInPageProps) => (
  <main className="mx-auto flex h-dvh max-w-80 flex-col items-center justify-center gap-4 text-center">
    <VeltoWordmark className="mb-4" />
    <h1 className="text-lg font-semibold">Sign In to Velto</h1>
    <p className="text-muted-foreground">Continue in your browser to connect your account.</p>
    <Button size="lg" className="mt-2 w-full" loading={pending} onClick={onSignIn}>
      Sign In with Browser
    </Button>
    {error && (
      <p role="alert" className="text-destructive-foreground">
        {error}
      </p>
    )}
  </main>
);
