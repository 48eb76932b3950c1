import type { ComponentProps, ReactNode } from "react";
import { cn } from "../../lib/parts/cn";
import { type ComposerTokenPart, getTokenText } from "./value";

export type ComposerTokenProps = ComponentProps<"span"> & {
  token: ComposerTokenPart;
  /** "chip": a coloured box with an icon, without the trigger. */
  variant?: "default" | "chip";
  icon?: ReactNode;
};

/** A loan, a person or an action within the text. */
export function ComposerToken({ token, variant = "default", icon, className, children, ...props }: ComposerTokenProps) {
  const isChip = variant === "chip";
  return (
    <span
      data-slot="composer-token"
      data-type={token.type}
      data-kind={token.kind}
      data-variant={variant}
      contentEditable={false}
      suppressContentEditableWarning
      className={cn(
        isChip
          ? "rounded-md bg-app-blue-muted box-decoration-clone px-1 py-0.5 text-app-blue-foreground corner-squircle"
          : "font-medium text-app-blue-foreground",
        className,
      )}
      {...props}
    >
      {isChip && icon && (
        <>
          <span
            data-slot="composer-token-icon"
            aria-hidden="true"
            className="inline-block align-[-0.1875em] [&_svg]:size-3.5"
          >
            {icon}
          </span>
          {/* Keeps the icon on the line of the first word. */}
          {"\u2060\u00a0"}
        </>
      )}
      <span data-slot="composer-token-label">{children ?? (isChip ? token.label : getTokenText(token))}</span>
    </span>
  );
}
