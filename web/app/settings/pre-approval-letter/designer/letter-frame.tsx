import { type ReactNode, useEffect } from "react";
import { useShortcutsOf } from "./letter-shortcuts";

/** Keeps the frame as high as its sheet, and in the window's theme. */
function followSheet(sheet: Document): (() => void) | undefined {
  const page = sheet.querySelector<HTMLElement>(".letter-page");
  const frame = sheet.defaultView?.frameElement as HTMLIFrameElement | null | undefined;
  if (!page || !frame) return undefined;
  frame.title = "Pre-Approval Letter Canvas";
  const sizes = new ResizeObserver(() => {
    frame.style.height = `${page.offsetHeight}px`;
  });
  sizes.observe(page);
  const themes = new MutationObserver(() => {
    sheet.documentElement.className = document.documentElement.className;
  });
  themes.observe(document.documentElement, { attributeFilter: ["class"] });
  return () => {
    sizes.disconnect();
    themes.disconnect();
  };
}

interface LetterFrameProps {
  children: ReactNode;
  /** The frame's document. */
  document?: Document;
}

export function LetterFrame({ children, document: sheet }: LetterFrameProps) {
  useShortcutsOf(sheet);
  useEffect(() => (sheet ? followSheet(sheet) : undefined), [sheet]);
  return <>{children}</>;
}
