import type { ComponentProps } from "react";

/** The product's symbol alone, in the colour of the text around it. */
export function VeltoSquare(props: ComponentProps<"svg">) {
  return (
    <svg viewBox="0 0 600 600" fill="currentColor" xmlns="http://www.w3.org/2000/svg" {...props}>
      <path
        fillRule="evenodd"
        clipRule="evenodd"
        d="M190 60h220a130 130 0 0 1 130 130v220a130 130 0 0 1-130 130h-220a130 130 0 0 1-130-130v-220a130 130 0 0 1 130-130ZM166 184h88l46 146 46-146h88L346 416h-92Z"
      />
    </svg>
  );
}
