import { type ReactNode, useLayoutEffect, useRef } from "react";

const CLIP = "--app-workspace-clip";

/** The rounded panel in which every screen stands. */
export function AppWorkspace({ children }: { children?: ReactNode }) {
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => publishShape(content.current!), []);
  return (
    <div data-slot="app-workspace" className="bg-background relative min-h-0 flex-1 rounded-xl ring-1 ring-white/10">
      <div
        ref={content}
        data-slot="app-workspace-content"
        // Until the first screen is there, the place of its sidebar shows.
        className="empty:before:bg-sidebar relative flex size-full min-w-0 overflow-clip rounded-[inherit] empty:before:w-(--sidebar-width) empty:before:border-r"
      >
        {children}
      </div>
    </div>
  );
}

/** Tells the style sheet the panel's place and shape, so that layers above the page can be cut to it. */
function publishShape(panel: HTMLElement): () => void {
  const root = document.documentElement.style;
  const publish = () => {
    const { top, right, bottom, left } = panel.getBoundingClientRect();
    const radius = getComputedStyle(panel).borderRadius || "0px";
    root.setProperty(
      CLIP,
      `inset(${top}px calc(100% - ${right}px) calc(100% - ${bottom}px) ${left}px round ${radius})`,
    );
  };
  publish();
  // A new value restyles the whole document: half of every frame while the window is being resized.
  let settled: ReturnType<typeof setTimeout>;
  const publishOnceSettled = () => {
    clearTimeout(settled);
    settled = setTimeout(publish, 100);
  };
  const resizes = new ResizeObserver(publishOnceSettled);
  resizes.observe(panel);
  window.addEventListener("resize", publishOnceSettled);
  return () => {
    clearTimeout(settled);
    resizes.disconnect();
    window.removeEventListener("resize", publishOnceSettled);
    root.removeProperty(CLIP);
  };
}
