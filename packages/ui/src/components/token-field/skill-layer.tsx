import { titleWords } from "@velto/utils/title";
import type { ReactNode, Ref } from "react";
import { BuildingBlocks16 } from "../icons/16px/building-blocks";
import type { SkillToken } from "./token-text";

/** "rate-watch" as people write it. */
export const readableName = (name: string): string => titleWords(name.replaceAll("-", "_"));

/** The text with its skills drawn over their own letters, which keep the width; nothing without any. */
export function getSkillTokenParts(text: string, tokens: readonly SkillToken[]): ReactNode[] | undefined {
  if (tokens.length === 0) return;
  const parts: ReactNode[] = [];
  let end = 0;
  for (const token of tokens) {
    parts.push(
      text.slice(end, token.start),
      <span key={token.start} className="relative">
        <span className="invisible">{token.rawText}</span>
        <span className="absolute inset-y-0 -inset-x-0.5 flex items-center gap-px overflow-hidden text-[0.6875rem] tracking-tight text-app-blue-foreground">
          <BuildingBlocks16 className="size-2.5 shrink-0" />
          <span className="truncate">{readableName(token.skill.name)}</span>
        </span>
      </span>,
    );
    end = token.end;
  }
  // A line break at the end would otherwise have no line after it.
  return [...parts, text.slice(end), "\u200b"];
}

/** Lies over the text area and moves with its text. */
export function SkillLayer({ children, ref }: { children: ReactNode; ref: Ref<HTMLDivElement> }) {
  return (
    <div
      ref={ref}
      aria-hidden="true"
      data-slot="token-field-layer"
      className="pointer-events-none absolute inset-0 overflow-hidden px-[11px] py-[11px] [overflow-wrap:break-word] whitespace-pre-wrap"
    >
      {children}
    </div>
  );
}
