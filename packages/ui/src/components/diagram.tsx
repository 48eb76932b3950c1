import { type ReactNode, useEffect, useState } from "react";
import type { Drawing } from "../lib/pictures/draw-diagram";

interface DiagramProps {
  /** In Mermaid's language, from any source. Drawn as a picture it can neither run nor fetch anything. */
  code: string;
  /** Shown until it is drawn, and when it can't be. */
  children: ReactNode;
}

export function Diagram({ code, children }: DiagramProps) {
  const [drawn, setDrawn] = useState<{ code: string; light: Drawing; dark: Drawing }>();
  useEffect(() => {
    let wanted = true;
    void draw(code).then((pictures) => wanted && pictures && setDrawn({ code, ...pictures }));
    return () => {
      wanted = false;
    };
  }, [code]);
  if (drawn?.code !== code) return children;
  return (
    <div className="flex justify-center rounded-md border p-4">
      <Picture drawing={drawn.light} className="dark:hidden" />
      <Picture drawing={drawn.dark} className="hidden dark:block" />
    </div>
  );
}

const Picture = ({ drawing, className }: { drawing: Drawing; className: string }) => (
  <img src={drawing.source} width={drawing.width} height={drawing.height} alt="Diagram" className={className} />
);

async function draw(code: string) {
  try {
    const { drawDiagram } = await import("../lib/pictures/draw-diagram");
    return { light: await drawDiagram(code, "neutral"), dark: await drawDiagram(code, "dark") };
  } catch {
    return undefined;
  }
}
