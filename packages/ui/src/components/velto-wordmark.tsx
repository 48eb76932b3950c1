import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";
import { VELTO_NAME, VELTO_NAME_PLACE, VELTO_SYMBOL } from "../lib/pictures/velto-mark";

/** The product's symbol and name, in the colour of the text around it. */
export function VeltoWordmark({ className, ...props }: ComponentProps<"svg">) {
  return (
    <svg
      width="2400"
      height="600"
      viewBox="0 0 2400 600"
      fill="none"
      xmlns="http://www.w3.org/2000/svg"
      role="img"
      aria-label="Velto"
      className={cn(className, "h-5.5 w-auto")}
      {...props}
    >
      <g clipPath="url(#velto-wordmark-clip0)">
        <path transform={VELTO_NAME_PLACE} fill="currentColor" fillRule="evenodd" clipRule="evenodd" d={VELTO_NAME} />
        <g clipPath="url(#velto-wordmark-clip1)">
          <path fill="currentColor" fillRule="evenodd" clipRule="evenodd" d={VELTO_SYMBOL} />
        </g>
      </g>
      <defs>
        <clipPath id="velto-wordmark-clip0">
          <rect width="2400" height="600" />
        </clipPath>
        <clipPath id="velto-wordmark-clip1">
          <rect width="600" height="600" />
        </clipPath>
      </defs>
    </svg>
  );
}
