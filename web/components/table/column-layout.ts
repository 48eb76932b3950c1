import type { FilterConfig } from "./filter-model";

export type ColumnAlign = "left" | "center" | "right";

/** Column properties that headers, cells and the grid read. */
export type ColumnLayoutMeta = {
  /** Makes the column filterable. */
  filter?: FilterConfig;
  align?: ColumnAlign;
  /** Alignment of the header only. */
  headerAlign?: ColumnAlign;
  /** Minimum width in pixels, or the exact width of a fixed column. */
  size?: number;
  gridTrack?: "fixed" | "fill" | "fit";
  /** A smaller size for tables narrower than `below`. */
  compact?: { below: number; size: number };
  /** The header is only for screen readers, and can't be sorted by. */
  hideHeader?: boolean;
  /** Lets the member group rows by this column; lists the columns by which the groups can be ordered. */
  groupOrders?: readonly string[];
  /** Lets the member order rows by this column. */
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

/** Moves the layout properties into the column's `meta`, where they override others. */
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

/** The CSS grid columns shared by all rows. `held` keeps a "fit" column at the greatest width that it has had. */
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
