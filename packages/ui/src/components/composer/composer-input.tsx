import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import { type ComponentProps, type ReactNode, type Ref, useEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { cn } from "../../lib/parts/cn";
import type { Styled } from "../../lib/parts/create-part";
import { ScrollArea } from "../fade-scroll-area";
import { ComposerToken } from "./composer-token";
import { useComposerEditorContext } from "./context";
import { focusAtEnd, readTokenElement } from "./field";
import { useComposerSuggestionsContext } from "./suggestions";
import { useComposerInputLayout } from "./use-composer-input-layout";
import type { ComposerTokenPart } from "./value";

export type ComposerInputProps = Styled<useRender.ComponentProps<"div">> & {
  autoFocus?: boolean;
  placeholder?: string;
  /** Draws a token; nothing leaves it as usual. */
  renderToken?: (token: ComposerTokenPart) => ReactNode;
};

const NO_HOSTS: readonly HTMLElement[] = [];

const FIELD =
  "block w-full min-h-[calc(var(--composer-min-rows)*1lh+2*var(--composer-padding))] p-(--composer-padding) in-data-[layout=stacked]:px-3.5 leading-[1.375rem] whitespace-pre-wrap outline-none [--composer-min-rows:1] [overflow-wrap:anywhere] md:in-data-[layout=stacked]:[--composer-min-rows:2]";

const PLACEHOLDER =
  "data-empty:before:pointer-events-none data-empty:before:float-left data-empty:before:h-0 data-empty:before:text-foreground/72 data-empty:before:content-[attr(data-placeholder)]";

const AREA =
  "pt-(--composer-scroll-padding) in-data-[layout=adaptive]:col-start-2 in-data-[layout=adaptive]:row-start-1 in-data-multiline:col-span-full in-data-multiline:col-start-1! [&_[data-slot=scroll-area-viewport]]:h-auto [&_[data-slot=scroll-area-viewport]]:max-h-[min(var(--composer-max-height,calc(var(--composer-max-rows)*var(--composer-line-height,1.375rem)+var(--composer-input-padding,1rem)+var(--composer-scroll-padding))),50dvh)]";

/** The text of the message. Drawn as a text area it holds plain text only. */
export function ComposerInput({
  autoFocus = true,
  placeholder,
  renderToken,
  className,
  render,
  ref,
  ...props
}: ComposerInputProps) {
  const editor = useComposerEditorContext();
  const suggestions = useComposerSuggestionsContext();
  const tokenHosts = editor?.tokenHosts ?? NO_HOSTS;
  const { inputRef, areaRef } = useComposerInputLayout(tokenHosts);
  const { disabled = false, readOnly = false, isTextarea = false, isEmpty = false, isComposing = false } = editor ?? {};

  const focused = useRef<HTMLElement>(null);
  useEffect(() => {
    // Don't take the focus from another composer that the member is writing in.
    const isWriting = document.activeElement?.matches("[data-slot=composer-input]");
    if (autoFocus && !disabled && !readOnly && !isWriting && focused.current) focusAtEnd(focused.current);
  }, [autoFocus, disabled, readOnly]);

  const own = {
    "data-slot": "composer-input",
    "data-placeholder": placeholder,
    "data-empty": !isTextarea && isEmpty && !isComposing ? "" : undefined,
    className: cn(FIELD, PLACEHOLDER, className),
    ...(editor && { "aria-placeholder": placeholder }),
  };
  const plain = { contentEditable: undefined, placeholder, disabled, readOnly };
  const { ref: fieldRef, ...field } = editor?.inputProps ?? { role: "textbox", "aria-multiline": true };
  const element = useRender({
    defaultTagName: "div",
    render,
    ref: [fieldRef ?? null, inputRef, focused, ref ?? null] as Ref<HTMLDivElement>[],
    props: mergeProps<"div">(
      own as ComponentProps<"div">,
      field as ComponentProps<"div">,
      (isTextarea ? plain : suggestions?.inputProps) as ComponentProps<"div">,
      props,
    ),
  });

  return (
    <ScrollArea
      ref={areaRef}
      data-slot="composer-scroll-area"
      scrollFade
      overscrollContain
      className={cn("h-auto", AREA)}
    >
      {element}
      {tokenHosts.map((host, index) => {
        const token = readTokenElement(host.parentElement);
        return (
          token && createPortal(renderToken?.(token) ?? <ComposerToken token={token} />, host, `${index}:${token.id}`)
        );
      })}
    </ScrollArea>
  );
}
