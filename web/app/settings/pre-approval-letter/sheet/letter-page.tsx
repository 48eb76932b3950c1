import { type CSSProperties, type ReactNode, use } from "react";
import type { LetterFont } from "../document/letter-document";
import { DEFAULT_ACCENT } from "../document/organization-defaults";
import { LetterDataContext } from "./letter-contexts";
import "./letter.css";

interface LetterPageProps {
  children?: ReactNode;
  accent: string;
  font: LetterFont;
  margin: string;
  editing: boolean;
}

/** The sheet of paper with its blocks. */
export function LetterPage({ children, accent, font, margin, editing }: LetterPageProps) {
  const branding = use(LetterDataContext)?.branding;
  const color = accent === "brand" ? (branding?.accent ?? DEFAULT_ACCENT) : accent;
  // The company's colour is typed text: an invalid colour would leave the headings without any.
  const style = { "--letter-accent": CSS.supports("color", color) ? color : DEFAULT_ACCENT, padding: `${margin}px` };
  return (
    <div className="letter-page" data-font={font} role={editing ? "main" : undefined} style={style as CSSProperties}>
      {children}
    </div>
  );
}
