import { ThemeProvider } from "next-themes";
import type { ReactNode } from "react";

/** Puts the member's colour scheme on the document. Its start script would be refused by the page's policy. */
export function Theme({ children }: { children: ReactNode }) {
  return (
    <ThemeProvider attribute="class" disableTransitionOnChange scriptProps={{ type: "text/plain" }}>
      {children}
    </ThemeProvider>
  );
}
