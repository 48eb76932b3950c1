import type { ReactNode } from "react";
import { SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { LetterEditorSkeleton } from "./letter-editor-skeleton";

/** Fills the window's height, because the designer scrolls by itself. */
export const LetterScreen = preloadable(function LetterScreen({ children }: { children?: ReactNode }) {
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <SettingsShellHeader className="px-5 pt-6 pb-5">
        <SettingsShellTitle>Pre-Approval Letter</SettingsShellTitle>
      </SettingsShellHeader>
      {children}
    </div>
  );
});

export const PreApprovalLetterLoading = preloadable(function PreApprovalLetterLoading() {
  return (
    <LetterScreen>
      <LetterEditorSkeleton />
    </LetterScreen>
  );
});
