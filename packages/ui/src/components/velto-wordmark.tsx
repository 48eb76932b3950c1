import type { ComponentProps } from "react";
import { cn } from "../lib/cn";

const LETTERS = [
  "M700 108h80l90 272 90-272h80L908 492h-76Z",
  "M1352.6 378H1141.5A78 78 0 0 0 1274.8 402.1L1322.2 442A140 140 0 1 1 1352.6 378ZM1143 322A78 78 0 0 1 1287 322Z",
  "M1420 92h68v400h-68Z",
  "M1594 132h68v80h72v60h-72v120a40 40 0 0 0 40 40h32v60h-44a96 96 0 0 1-96-96v-124h-50v-60h50Z",
  "M1790 352a140 140 0 1 0 280 0a140 140 0 1 0-280 0ZM1854 352a76 76 0 1 0 152 0a76 76 0 1 0-152 0Z",
].join("");

const SYMBOL =
  "M190 60h220a130 130 0 0 1 130 130v220a130 130 0 0 1-130 130h-220a130 130 0 0 1-130-130v-220a130 130 0 0 1 130-130ZM166 184h88l46 146 46-146h88L346 416h-92Z";

/** The product's symbol and name, in the colour of the text around it. */
export function VeltoWordmark({ className, ...props }: ComponentProps<"svg">) {
  return (
    <svg
      width="2400"
      height="600"
      viewBox="0 0 2400 600"
      fill="none"
      xmlns="http://www.w3.org/2000/svg"
      className={cn(className, "h-5.5 w-auto")}
      {...props}
    >
      <g clipPath="url(#velto-wordmark-clip0)">
        <path
          transform="translate(-154 -56.2) scale(1.22)"
          fill="currentColor"
          fillRule="evenodd"
          clipRule="evenodd"
          d={LETTERS}
        />
        <g clipPath="url(#velto-wordmark-clip1)">
          <path fill="currentColor" fillRule="evenodd" clipRule="evenodd" d={SYMBOL} />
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
