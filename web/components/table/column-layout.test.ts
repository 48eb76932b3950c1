import { expect, test } from "vitest";
import { compactColumns, gridTracks, type TrackColumn, withLayout } from "./column-layout";

test("layout properties fold into the meta and win there", () => {
  const meta = { align: "right", size: 10, orderable: true } as const;
  expect(withLayout({ meta }).meta).toEqual(meta);
  expect(withLayout({ meta, align: "left", width: 120, minWidth: 80 }).meta).toEqual({
    align: "left",
    size: 120,
    gridTrack: "fixed",
    orderable: true,
  });
  expect(withLayout({ width: "fill", minWidth: 120, compact: { below: 600, width: 48 } }).meta).toEqual({
    size: 120,
    gridTrack: "fill",
    compact: { below: 600, size: 48 },
  });
});

test("tracks follow the width of the table", () => {
  const columns: TrackColumn[] = [
    { id: "name", meta: { gridTrack: "fill", size: 160 } },
    { id: "stage", meta: { gridTrack: "fixed", size: 120, compact: { below: 600, size: 48 } } },
    { id: "source", meta: {} },
  ];
  expect(gridTracks(columns, compactColumns(columns, 600))).toBe("minmax(160px, 1fr) 120px minmax(0px, max-content)");
  expect(gridTracks(columns, compactColumns(columns, 599), { source: 88 })).toBe(
    "minmax(160px, 1fr) 48px minmax(88px, max-content)",
  );
  expect(gridTracks([], [])).toBe("none");
});
