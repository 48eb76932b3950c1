import type { FocusEvent } from "react";

/** For `onFocus` of rows that scroll sideways: the engine leaves a control where it is that shows in part. */
export const showWhole = ({ target }: FocusEvent<HTMLElement>): void =>
  target.scrollIntoView({ block: "nearest", inline: "nearest" });
