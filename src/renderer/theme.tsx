import { ThemeProvider } from "next-themes";
import type { ReactNode } from "react";

interface ThemeProps {
  /** In a picture that was drawn beforehand a script finds the colours; in the page itself that would be refused. */
  isPicture?: boolean;
  children: ReactNode;
}

/** Puts the member's colour scheme on the document. */
export function Theme({ isPicture = false, children }: ThemeProps) {
  return (
    <ThemeProvider
      attribute="class"
      disableTransitionOnChange
      scriptProps={isPicture ? undefined : { type: "text/plain" }}
    >
      {children}
    </ThemeProvider>
  );
}
