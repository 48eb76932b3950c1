import { ThemeProvider } from "next-themes";
import type { ReactNode } from "react";

interface ThemeProps {
  /**
   * In HTML that was drawn beforehand a script sets the colours; the page itself isn't allowed to run such a script.
   */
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
