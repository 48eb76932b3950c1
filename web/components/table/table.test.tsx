import { useState } from "react";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { createAppColumnHelper } from "./column-helper";
import { DataTable } from "./data-table";
import { useAppTable } from "./table-hook";

type Loan = {
  _id: string;
  borrower: string;
  stage: string;
  officer: string;
  amount: number | undefined;
  closing?: string;
};

const makeLoans = (count: number): Loan[] =>
  Array.from({ length: count }, (_, index) => ({
    _id: `loan-${index}`,
    borrower: `Borrower ${index}`,
    stage: index % 2 ? "closing" : "lead",
    officer: "dana",
    amount: index || undefined,
  }));

const helper = createAppColumnHelper<Loan>();
const OFFICERS = [
  { value: "dana", label: "Dana Whitfield" },
  { value: "ravi", label: "Ravi Subramaniam" },
];

function createColumns(drawn: (id: string) => void, onOfficerChange: (officer: string) => void) {
  return helper.columns([
    helper.display({ id: "select", header: "Select", hideHeader: true, cell: ({ cell }) => <cell.CheckboxCell /> }),
    helper.accessor("borrower", {
      header: "Borrower",
      filter: { type: "text" },
      cell: ({ cell, row }) => {
        drawn(row.id);
        return <cell.TextCell />;
      },
    }),
    helper.accessor("stage", { header: "Stage", filter: { type: "enum" } }),
    helper.accessor("officer", {
      header: "Officer",
      cell: ({ cell, getValue }) => (
        <cell.ComboboxCell
          label="Officer"
          options={OFFICERS}
          value={getValue()}
          onValueChange={(value) => onOfficerChange(String(value))}
        />
      ),
    }),
    helper.accessor("closing", { header: "Closing", filter: { type: "date" } }),
    helper.accessor("amount", { header: "Amount", align: "right", filter: { type: "number" } }),
  ]);
}

type Filter = { id: string; value: unknown };

function setUp({ count = 4, filters = [] }: { count?: number; filters?: Filter[] } = {}) {
  const spies = { drawn: vi.fn(), officer: vi.fn(), open: vi.fn(), hover: vi.fn() };
  function Screen() {
    const [data] = useState(() => makeLoans(count));
    const [columns] = useState(() => createColumns(spies.drawn, spies.officer));
    const table = useAppTable({ columns, data, initialState: { columnFilters: filters } });
    return (
      <main tabIndex={-1}>
        <table.AppTable>
          <table.FilterButton />
          <table.FilterRow>
            <button type="button">Save</button>
          </table.FilterRow>
          <output aria-label="Filters">{JSON.stringify(table.state.columnFilters)}</output>
          <DataTable
            table={table}
            className="h-96"
            onRowClick={({ id }) => spies.open(id)}
            onRowHover={({ id }) => spies.hover(id)}
          />
        </table.AppTable>
      </main>
    );
  }
  return { spies, screen: render(<Screen />) };
}

const storedFilters = () =>
  JSON.parse(page.getByLabelText("Filters", { exact: true }).element().textContent) as unknown;

test("a selection draws no other row again, and a control in a row doesn't open the row", async () => {
  const { spies, screen } = setUp();
  await screen;
  spies.drawn.mockClear();
  await userEvent.click(page.getByRole("checkbox", { name: "Select row 2" }));
  await expect.element(page.getByRole("row").nth(2)).toHaveAttribute("aria-selected", "true");
  expect(new Set(spies.drawn.mock.calls.flat()).size).toBeLessThanOrEqual(1);

  await userEvent.click(page.getByRole("combobox", { name: /^Officer/ }).first());
  await userEvent.click(page.getByRole("option", { name: "Ravi Subramaniam" }));
  expect(spies.officer).toHaveBeenCalledExactlyOnceWith("ravi");
  expect(spies.open).not.toHaveBeenCalled();

  // When the list has closed, it returns the focus to its cell.
  await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
  await userEvent.click(page.getByText("Borrower 3"));
  page.getByRole("row").nth(1).element().focus();
  await userEvent.keyboard("{Enter}");
  expect(spies.open.mock.calls).toEqual([["loan-3"], ["loan-0"]]);
});

test("of many rows only those in view are in the page, and the last one can be reached", async () => {
  const { screen } = setUp({ count: 5000 });
  await screen;
  const table = page.getByRole("table").element();
  await expect.poll(() => table.querySelectorAll("[data-slot=table-row]").length).toBeLessThan(40);
  table.scrollTop = table.scrollHeight;
  await expect.element(page.getByText("Borrower 4999")).toBeVisible();
  await userEvent.click(page.getByRole("button", { name: "Amount" }));
  await expect.poll(() => table.scrollTop).toBe(0);
});

test("a stored value that no row has stays visible and can be taken out", async () => {
  const filters = [
    { id: "stage", value: { operator: "is_any_of", values: ["closing", "retired"] } },
    { id: "borrower", value: { operator: "is", values: ["x"] } },
  ];
  const { screen } = setUp({ filters });
  await screen;
  await userEvent.click(page.getByRole("combobox", { name: "Select stage" }));
  await userEvent.click(page.getByRole("option", { name: "retired" }));
  expect(storedFilters()).toEqual([{ id: "stage", value: { id: "stage", operator: "equals", values: ["closing"] } }]);
  await userEvent.keyboard("{Escape}");
  await userEvent.click(page.getByRole("button", { name: "Remove stage filter" }));
  await expect.element(page.getByRole("button", { name: "Save" })).not.toBeInTheDocument();
});

test("F adds a filter by the toolbar's menu, and what is typed arrives after a pause", async () => {
  const { screen } = setUp({ filters: [{ id: "borrower", value: { operator: "contains", values: ["f"] } }] });
  await screen;
  const text = page.getByRole("textbox", { name: "Borrower value" });
  await userEvent.type(text, "f");
  await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
  await expect.poll(storedFilters).toMatchObject([{ value: { values: ["ff"] } }]);

  await userEvent.keyboard("g{Tab}");
  expect(storedFilters()).toMatchObject([{ value: { values: ["ffg"] } }]);
  await userEvent.keyboard("f");
  await expect.element(page.getByRole("menu")).toBeVisible();
  await userEvent.click(page.getByRole("menuitem", { name: "Amount" }));
  await userEvent.type(page.getByRole("spinbutton", { name: "Amount value" }), "2{Enter}");
  await expect.poll(storedFilters).toMatchObject([{}, { id: "amount", value: { operator: "after", values: [2] } }]);
});

test("the page that had the focus has it again after a choice of a filter", async () => {
  const { screen } = setUp();
  await screen;
  const main = page.getByRole("main", { includeHidden: true });
  (main.element() as HTMLElement).focus();
  await userEvent.keyboard("f");
  await userEvent.click(page.getByRole("menuitem", { name: "Stage" }));
  await userEvent.click(page.getByRole("menuitem", { name: "closing", exact: true }));
  await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
  await expect.element(main).toHaveFocus();
});

test("of two filters of one field each chip changes and removes its own", async () => {
  const since = { id: "a", operator: "after", values: ["2026-01-10"] };
  const until = { id: "a", operator: "before", values: ["2026-01-22"] };
  const { screen } = setUp({ filters: [since, until].map((value) => ({ id: "closing", value })) });
  await screen;
  const values = () => (storedFilters() as Filter[]).map(({ value }) => (value as typeof since).values[0]);
  await userEvent.click(page.getByLabelText("Closing value").nth(1), { position: { x: 14, y: 12 } });
  await userEvent.keyboard("01242026{Enter}");
  await expect.poll(values).toEqual(["2026-01-10", "2026-01-24"]);
  await userEvent.click(page.getByRole("button", { name: "Remove closing filter" }).first());
  expect(values()).toEqual(["2026-01-24"]);
});

test("removing a chip forgets what was still being typed into it", async () => {
  const { screen } = setUp({ filters: [{ id: "borrower", value: { operator: "contains", values: [] } }] });
  await screen;
  await userEvent.type(page.getByRole("textbox", { name: "Borrower value" }), "zz");
  await userEvent.click(page.getByRole("button", { name: "Clear all filters" }));
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(storedFilters()).toEqual([]);
});

test("the keyboard keeps its place when chips go, and the wheel leaves their numbers alone", async () => {
  const filters = [
    { id: "borrower", value: { operator: "contains", values: ["Borrower"] } },
    { id: "amount", value: { operator: "after", values: [-5] } },
  ];
  const { screen } = setUp({ filters });
  await screen;
  const amount = page.getByRole("spinbutton", { name: "Amount value" });
  await amount.click();
  await userEvent.wheel(amount, { delta: { y: 100 }, times: 2 });
  await expect.element(amount).toHaveValue(-5);

  const press = async (name: string) => {
    (page.getByRole("button", { name }).element() as HTMLElement).focus();
    await userEvent.keyboard("{Enter}");
  };
  await press("Remove borrower filter");
  await expect.element(page.getByRole("button", { name: "Remove amount filter" })).toHaveFocus();
  await press("Remove amount filter");
  await expect.element(page.getByRole("button", { name: "Add filter" })).toHaveFocus();
});

test("a row that takes the focus comes to rest below the heads, and is counted as it is shown", async () => {
  const { screen } = setUp({ count: 40 });
  await screen;
  await userEvent.click(page.getByRole("button", { name: "Amount" }));
  await expect.element(page.getByRole("row").nth(1).getByRole("checkbox")).toHaveAccessibleName("Select row 1");

  const table = page.getByRole("table").element();
  table.scrollTop = 600;
  const rows = [...table.querySelectorAll<HTMLElement>("[data-slot=table-row]")];
  const heads = table.querySelector("[data-slot=table-head]")!.getBoundingClientRect();
  const hidden = rows.findLast((row) => row.getBoundingClientRect().top < heads.bottom)!;
  hidden.focus();
  await expect.poll(() => hidden.getBoundingClientRect().top).toBeGreaterThanOrEqual(heads.bottom);
});

test("a date is typed anew over the old one, and filters once it is whole", async () => {
  const { screen } = setUp({ filters: [{ id: "closing", value: { operator: "after", values: ["2026-03-01"] } }] });
  await screen;
  await userEvent.click(page.getByLabelText("Closing value"), { position: { x: 14, y: 12 } });
  await userEvent.keyboard("07052026");
  expect(storedFilters()).toMatchObject([{ value: { values: ["2026-03-01"] } }]);
  await userEvent.keyboard("{Enter}");
  await expect.poll(storedFilters).toMatchObject([{ value: { values: ["2026-07-05"] } }]);
});
