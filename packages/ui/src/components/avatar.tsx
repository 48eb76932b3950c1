import { Avatar as AvatarPrimitive } from "@base-ui/react/avatar";
import { cva, type VariantProps } from "class-variance-authority";
import type { ComponentProps, ReactElement } from "react";
import { cn } from "../lib/parts/cn";

export const avatarVariants = cva(
  "relative inline-grid shrink-0 overflow-hidden align-middle outline-1 -outline-offset-1 outline-black/10 select-none *:col-start-1 *:row-start-1 dark:outline-white/10",
  {
    variants: {
      color: {
        blue: "[--avatar:var(--color-app-blue)]",
        "light blue": "[--avatar:var(--color-app-blue)]",
        veltoBlue: "[--avatar:var(--color-brand-blue)]",
        veltoRed: "[--avatar:var(--color-brand-red)]",
        // White letters would be too faint on these grounds, in both themes.
        gold: "[--avatar-text:#1a1a1c] [--avatar:var(--color-app-yellow)]",
        yellow: "[--avatar-text:#1a1a1c] [--avatar:var(--color-app-yellow)]",
        green: "[--avatar-text:#1a1a1c] [--avatar:var(--color-app-green)]",
        gray: "[--avatar:var(--color-app-gray)]",
        orange: "[--avatar:var(--color-app-orange)]",
        pink: "[--avatar:var(--color-app-pink)]",
        purple: "[--avatar:var(--color-app-purple)]",
        red: "[--avatar:var(--color-app-red)]",
      },
      shape: { rounded: "rounded-full", square: "rounded-[20%]" },
      size: { sm: "size-6", default: "size-8", lg: "size-10" },
    },
    defaultVariants: { color: "gray", shape: "rounded" },
  },
);

type AvatarVariants = VariantProps<typeof avatarVariants>;

export type AvatarProps = Omit<AvatarPrimitive.Root.Props, "color"> & {
  /** Ground of the initials; `APP_COLOR[getLiveblocksColor(id)]` keeps it the same on every screen. */
  color?: NonNullable<AvatarVariants["color"]>;
  shape?: NonNullable<AvatarVariants["shape"]>;
  /** Short for the square shape, whatever `shape` says. */
  square?: boolean;
  /** Without a size it fills what holds it. */
  size?: NonNullable<AvatarVariants["size"]>;
};

/** A person, caller or source as a picture, with initials until it has loaded. */
export function Avatar({ color, shape, square, size, className, ...props }: AvatarProps) {
  return (
    <AvatarPrimitive.Root
      data-slot="avatar"
      data-size={size}
      data-actionable={props.onClick ? "true" : undefined}
      className={cn(
        avatarVariants({ color, shape: square ? "square" : shape, size }),
        !size && "size-full",
        "data-actionable:after:pointer-events-none data-actionable:after:absolute data-actionable:after:inset-0 data-actionable:hover:after:bg-foreground/10",
        typeof className === "string" && className,
      )}
      {...props}
    />
  );
}

export type AvatarImageProps = Omit<ComponentProps<typeof AvatarPrimitive.Image>, "src" | "className"> & {
  /** An address, or an imported picture. */
  src?: string | { src: string };
  className?: string;
};

export function AvatarImage({ src, className, alt = "", ...props }: AvatarImageProps) {
  return (
    <AvatarPrimitive.Image
      data-slot="avatar-image"
      src={typeof src === "object" ? src.src : src}
      alt={alt}
      className={cn("aspect-square size-full rounded-[inherit] object-cover", className)}
      {...props}
    />
  );
}

export type AvatarFallbackProps = Omit<ComponentProps<typeof AvatarPrimitive.Fallback>, "className"> & {
  /** Letter size for a tile of 100 px; letters grow with the tile. */
  textSize?: string;
  /** Shown instead of the initials. */
  icon?: ReactElement;
  className?: string;
};

/** Initials, given as one text. */
export function AvatarFallback({ textSize = "48px", icon, className, children, ...props }: AvatarFallbackProps) {
  return (
    <AvatarPrimitive.Fallback
      data-slot="avatar-fallback"
      className={cn(
        "flex size-full items-center justify-center rounded-[inherit] bg-(--avatar) text-(--avatar-text,white)",
        !icon && "p-[5%]",
        className,
      )}
      {...props}
    >
      {icon ?? (
        // The name stands beside them, or is the control's label.
        <svg aria-hidden="true" viewBox="0 0 100 100" className="size-full fill-current font-medium uppercase">
          {/* Capitals are 0.73 of the letter size high: half of that below the middle centres them. */}
          <text x="50" y="50" dy="0.365em" textAnchor="middle" style={{ fontSize: textSize }}>
            {typeof children === "string" ? children : ""}
          </text>
        </svg>
      )}
    </AvatarPrimitive.Fallback>
  );
}
