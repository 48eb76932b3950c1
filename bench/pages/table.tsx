import "@velto/ui/styles.css";
import { useEffect } from "react";
import { createRoot } from "react-dom/client";
import { DataTable } from "@/components/table/data-table";
import type { ColumnTableFilter } from "@/components/table/filter-model";
import { type AppTable, useAppTable } from "@/components/table/table-hook";
import { createLoanColumns } from "../../src/gallery/loan-columns";
import { type SampleLoan, sampleLoans } from "../../src/gallery/sample-loans";

const data = sampleLoans(10_000);
const columns = createLoanColumns(() => {});

const DEPTH = 80_000;

const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));

/** What the measuring program calls. */
export interface TablePage {
  /** Milliseconds from a new filter until its rows are drawn. */
  filter: (filter: ColumnTableFilter | undefined) => Promise<number>;
  /** Lengths of the frames, in milliseconds, while the rows move by `step` pixels a frame; 0 leaves them at rest. */
  scroll: (milliseconds: number, step: number) => Promise<number[]>;
  drawnRows: () => number;
}

declare global {
  interface Window {
    tablePage: TablePage;
  }
}

function Page() {
  const table = useAppTable({ columns, data });
  useEffect(() => {
    window.tablePage = measures(table);
  }, [table]);
  return <DataTable table={table} className="h-dvh" />;
}

function measures(table: AppTable<SampleLoan>): TablePage {
  return {
    filter: async (filter) => {
      const start = performance.now();
      table.setColumnFilters(filter ? [{ id: filter.columnId, value: filter }] : []);
      await nextFrame();
      await nextFrame();
      return performance.now() - start;
    },
    scroll: async (milliseconds, step) => {
      const scroller = document.querySelector("[data-slot=table]")!;
      const frames: number[] = [];
      let offset = scroller.scrollTop;
      let last = await nextFrame();
      for (const end = last + milliseconds; last < end;) {
        // Down and up again over the first fifth of the list.
        offset = (offset + step) % (2 * DEPTH);
        if (step) scroller.scrollTop = offset < DEPTH ? offset : 2 * DEPTH - offset;
        const now = await nextFrame();
        frames.push(now - last);
        last = now;
      }
      return frames;
    },
    drawnRows: () => document.querySelectorAll("[data-slot=table-row]").length,
  };
}

createRoot(document.getElementById("root")!).render(<Page />);
