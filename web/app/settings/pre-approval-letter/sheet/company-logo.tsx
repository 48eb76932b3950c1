import { ImagesOne16 } from "@velto/ui/components/icons/16px/images-one";
import { use, useState } from "react";
import type { LetterBranding } from "../document/organization-defaults";
import { LetterDataContext } from "./letter-contexts";

export type LogoKind = "square" | "wordmark";

/** The letter's own logo if it has one, otherwise the company's. */
export function logoUrl(kind: LogoKind | undefined, customUrl: string, branding: LetterBranding | undefined): string {
  const custom = customUrl.trim();
  if (custom || !branding) return custom;
  const { squareLogo, wordmark } = branding;
  if (kind === "square") return squareLogo ?? "";
  return (kind === "wordmark" ? wordmark : wordmark || squareLogo) ?? "";
}

/** A square logo is at most as high as wide; other logos are at most this high. */
export const WORDMARK_HEIGHT = 64;

interface CompanyLogoProps {
  kind?: LogoKind;
  customUrl?: string;
  width?: number;
  editing?: boolean;
}

export function CompanyLogo({ kind, customUrl = "", width = 160, editing = false }: CompanyLogoProps) {
  const data = use(LetterDataContext);
  // An SVG file without a size would fill the whole width. On paper it gets the size that the browser reports.
  const [naturalWidth, setNaturalWidth] = useState(Infinity);
  const url = logoUrl(kind, customUrl, data?.branding);
  if (url) {
    const maxHeight = kind === "square" ? width : WORDMARK_HEIGHT;
    return (
      <img
        className="letter-logo"
        src={url}
        alt={data?.values["organization.name"] || "Company logo"}
        style={{ maxHeight, maxWidth: `min(${Math.min(width, naturalWidth)}px, 100%)` }}
        onLoad={({ currentTarget }) => setNaturalWidth(currentTarget.naturalWidth)}
      />
    );
  }
  if (!editing) return null;
  return (
    <span className="letter-logo-placeholder" style={{ width }}>
      <ImagesOne16 className="size-5.5" />
      <span>{kind === "square" ? "Square logo" : "Wordmark"}</span>
    </span>
  );
}
