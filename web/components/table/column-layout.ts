import type { FilterConfig } from "./filter-model";

export type ColumnAlign = "left" | "center" | "right";

/** What headers, cells and the grid read of a column. */
export type ColumnLayoutMeta = {
  /** The column can be filtered. */
  filter?: FilterConfig;
  align?: ColumnAlign;
  /** Alignment of the header alone. */
  headerAlign?: ColumnAlign;
  /** Least width in pixels, or the exact one of a fixed track. */
  size?: number;
  gridTrack?: "fixed" | "fill" | "fit";
  /** A smaller size while the table is narrower than `below`. */
  compact?: { below: number; size: number };
  /** The header is there for screen readers only and can't sort. */
  hideHeader?: boolean;
  /** The column can group the rows, which these columns may then order. */
  groupOrders?: readonly string[];
  /** The column can order the rows. */
  orderable?: boolean;
};

/** Layout that a column states beside its header and cell. */
export type ColumnLayout = {
  filter?: FilterConfig;
  align?: ColumnAlign;
  headerAlign?: ColumnAlign;
  minWidth?: number;
  /** Pixels for an exact width, "fill" for a share of the free width, "fit" for the width of the content. */
  width?: number | "fill" | "fit";
  compact?: { below: number; width: number };
  hideHeader?: boolean;
};

function track({ minWidth, width }: ColumnLayout): Pick<ColumnLayoutMeta, "size" | "gridTrack"> {
  return {
    ...(minWidth !== undefined && { size: minWidth }),
    ...(typeof width === "number" && { gridTrack: "fixed", size: width }),
    ...(typeof width === "string" && { gridTrack: width === "fill" ? "fill" : "fit" }),
  };
}

/** Folds the layout properties into the column's meta, where they win. */
export function withLayout<Column extends ColumnLayout & { meta?: ColumnLayoutMeta }>(
  column: Column,
): Column & { meta: ColumnLayoutMeta } {
  const { filter, align, headerAlign, compact, hideHeader } = column;
  const meta: ColumnLayoutMeta = {
    ...column.meta,
    ...(filter && { filter }),
    ...(align && { align }),
    ...(headerAlign && { headerAlign }),
    ...track(column),
    ...(compact && { compact: { below: compact.below, size: compact.width } }),
    ...(hideHeader !== undefined && { hideHeader }),
  };
  return { ...column, meta };
}

export type TrackColumn = { id: string; meta: ColumnLayoutMeta };

/** Ids of the columns that are compact at this width. */
export function compactColumns(columns: readonly TrackColumn[], width: number): string[] {
  return columns.filter(({ meta }) => meta.compact && width < meta.compact.below).map(({ id }) => id);
}

/** The column tracks that all rows share. `held` keeps a fitting column as wide as it has once been. */
export function gridTracks(
  columns: readonly TrackColumn[],
  compact: readonly string[],
  held: Readonly<Record<string, number>> = {},
): string {
  const tracks = columns.map(({ id, meta }) => {
    const size = (compact.includes(id) ? meta.compact?.size : meta.size) ?? 0;
    if (meta.gridTrack === "fixed") return `${size}px`;
    if (meta.gridTrack === "fill") return `minmax(${size}px, 1fr)`;
    return `minmax(${Math.max(size, held[id] ?? 0)}px, max-content)`;
  });
  return tracks.join(" ") || "none";
}
