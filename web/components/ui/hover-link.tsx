import { type FocusEvent, type MouseEvent, useState } from "react";
import { Link, type LinkProps } from "@/lib/navigation/link";

/** A link in a long list: its screen begins to load only once the link was pointed at or focused. */
export function HoverLink({ prefetch = false, onMouseEnter, onFocus, ...props }: LinkProps) {
  const [isActive, setIsActive] = useState(false);
  return (
    <Link
      {...props}
      prefetch={isActive || prefetch}
      onMouseEnter={(event: MouseEvent<HTMLAnchorElement>) => {
        onMouseEnter?.(event);
        setIsActive(true);
      }}
      onFocus={(event: FocusEvent<HTMLAnchorElement>) => {
        onFocus?.(event);
        setIsActive(true);
      }}
    />
  );
}
