import { ignore, PdfErrorCode, type PdfTask } from "@embedpdf/models";
import { useRenderCapability } from "@embedpdf/plugin-render/react";
import { type Tile, useTilingCapability } from "@embedpdf/plugin-tiling/react";
import { type ComponentProps, type CSSProperties, useEffect, useRef, useState } from "react";

/**
 * Draws what the engine makes of a page. On a canvas, which gives its memory back: browsers keep what an `img` has shown,
 * several megabytes a page, long after its document was closed.
 */
function drawOn(canvas: HTMLCanvasElement, drawing: PdfTask<Blob>): () => void {
  let isOver = false;
  const draw = async (blob: Blob) => {
    const picture = await createImageBitmap(blob);
    if (isOver) return picture.close();
    canvas.width = picture.width;
    canvas.height = picture.height;
    canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(picture);
  };
  drawing.wait((blob) => void draw(blob).catch(ignore), ignore);
  return () => {
    isOver = true;
    drawing.abort({ code: PdfErrorCode.Cancelled, message: "The page left the view." });
  };
}

/** Without a size until something is drawn on it. */
const EMPTY = { width: 0, height: 0 };

function useCanvas() {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const drawn = canvas.current;
    return () => {
      if (drawn) Object.assign(drawn, EMPTY);
    };
  }, []);
  return canvas;
}

interface Place {
  documentId: string;
  pageIndex: number;
}

type PagePictureProps = Place & { scale: number; dpr?: number } & Omit<ComponentProps<"canvas">, "ref">;

/** A whole page. */
export function PagePicture({ documentId, pageIndex, scale, dpr, style, ...props }: PagePictureProps) {
  const { provides: pages } = useRenderCapability();
  const canvas = useCanvas();
  useEffect(() => {
    if (!pages || !canvas.current) return;
    const options = { scaleFactor: scale, dpr: dpr ?? window.devicePixelRatio };
    return drawOn(canvas.current, pages.forDocument(documentId).renderPage({ pageIndex, options }));
  }, [pages, canvas, documentId, pageIndex, scale, dpr]);
  return <canvas ref={canvas} {...EMPTY} {...props} style={{ width: "100%", height: "100%", ...style }} />;
}

/** What is in view of a page, as sharp as the screen is. */
export function PageTiles({
  documentId,
  pageIndex,
  scale,
  ...props
}: Place & { scale: number } & ComponentProps<"div">) {
  const { provides: tiling } = useTilingCapability();
  const [tiles, setTiles] = useState<Tile[]>([]);
  useEffect(
    () =>
      tiling?.onTileRendering((change) => {
        if (change.documentId === documentId) setTiles(change.tiles[pageIndex] ?? []);
      }),
    [tiling, documentId, pageIndex],
  );
  return (
    <div {...props}>
      {tiles.map((tile) => (
        <PageTile key={tile.id} documentId={documentId} pageIndex={pageIndex} tile={tile} scale={scale} />
      ))}
    </div>
  );
}

function PageTile({ documentId, pageIndex, tile, scale }: Place & { tile: Tile; scale: number }) {
  const { provides: tiling } = useTilingCapability();
  const canvas = useCanvas();
  useEffect(() => {
    if (!tiling || !canvas.current) return;
    const dpr = window.devicePixelRatio;
    return drawOn(canvas.current, tiling.forDocument(documentId).renderTile({ pageIndex, tile, dpr }));
    // A tile's own state changes while it is drawn; its id says where it lies and how large it is.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [tiling, canvas, documentId, pageIndex, tile.id]);
  const { origin, size } = tile.screenRect;
  const share = scale / tile.srcScale;
  const place: CSSProperties = {
    position: "absolute",
    left: origin.x * share,
    top: origin.y * share,
    width: size.width * share,
    height: size.height * share,
  };
  return <canvas ref={canvas} {...EMPTY} style={place} />;
}
