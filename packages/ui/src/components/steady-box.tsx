import { type ReactNode, useLayoutEffect, useRef } from "react";

/**
 * Around a field that is written in. As high as that, in a figure: so the engine knows that a letter moves nothing else, and
 * lays out the field alone, not the page. A long text scrolls within the field: around the box there is no room yet for a new
 * line when the caret is looked for.
 */
export function SteadyBox({ children }: { children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const content = box.current!.firstElementChild as HTMLElement;
    const { style } = box.current!;
    const follow = () => {
      const height = `${content.offsetHeight}px`;
      if (style.height !== height) style.height = height;
    };
    follow();
    const text = new MutationObserver(follow);
    text.observe(content, { subtree: true, childList: true, characterData: true });
    // Another width, or a picture that has come. Changed at once, the boxes around it would be told of it too late.
    const size = new ResizeObserver(() => requestAnimationFrame(follow));
    size.observe(content);
    return () => {
      text.disconnect();
      size.disconnect();
    };
  }, []);
  return (
    // An item of a flexible box would be laid out with it all the same.
    <div>
      <div ref={box} className="[contain:size_layout]">
        {children}
      </div>
    </div>
  );
}
