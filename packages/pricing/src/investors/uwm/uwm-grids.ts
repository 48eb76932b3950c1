/** One product's prices on the rate sheet: a header cell and the rows below it, with a column for each lock period. */
export interface UwmGrid {
  /**
   * Tells grids apart where the title can't: "Pink" heads both `bank-statement-pink-30` and
   * `investor-flex-pink-30`. Nothing here checks that keys are unique across calls, so a new entry
   * needs a key no other block uses. `assistance` also searches the key for `-usda-`, so renaming
   * such a key changes its grid's last row.
   */
  readonly key: string;
  /**
   * Needed along with the header address, since sheets reuse the same cells: `A10` is a header on
   * both "Govt" and "Govt ARM".
   */
  readonly sheet: string;
  readonly title: string;
  /**
   * Address of the grid's top left cell, one column letter and the row number, such as `F14`. The
   * lock columns are bare letters, so the range of rows to read comes from here and from
   * `lastRow`.
   */
  readonly header: string;
  /**
   * A row number on the sheet, not a count, and itself part of the grid: the "Conv" block headed
   * in row 104 ends in 123, and the next header stands in row 124.
   */
  readonly lastRow: number;
  /**
   * Ordered by rising days, normally 15, 30 and 45, though down payment assistance keeps a single
   * entry. Look an entry up by `days` and not by position: index 0 means 15 days in one grid and
   * 30 in another.
   */
  readonly locks: readonly { readonly column: string; readonly days: number }[];
  /** Whether the product has eligibility rules; one without them can't be quoted. */
  readonly supported: boolean;
}

/** Titles by key, as they stand on the sheet from left to right. */
type Titles = Readonly<Record<string, string>>;

/**
 * Moves a column letter to the right: `column("B", 4)` is `F`. Just the first character of `first`
 * counts, so a whole address such as `B14` can be passed and its row is ignored. The result is a
 * single character, which limits it to columns A to Z; one step past `Z` gives `[`, not `AA`. The
 * furthest column reached here is `U`, in the fifth down payment assistance grid.
 */
const column = (first: string, offset: number) => String.fromCharCode(first.charCodeAt(0) + offset);

/** Grids that share a header row: four columns each, the last three with the prices of one lock period. */
function block(sheet: string, header: string, lastRow: number, titles: Titles): UwmGrid[] {
  // The place of a title decides its columns, so the order of the entries is data: inserting or
  // removing one shifts the grids after it by four columns. `Object.entries` keeps the written
  // order for keys like these, but would move whole-number keys such as "30" to the front. One
  // call can't leave a gap between grids, so the two HELOC grids, headed at `D12` and `L12`, take
  // a call each.
  return Object.entries(titles).map(([key, title], index) => {
    // With header `B14`, the grids start at `B`, `F`, `J` and `N`. The step of four is one leading
    // column plus the three lock periods; a fourth period would need a wider step, or its column
    // would fall on the next grid's first.
    const first = column(header, index * 4);
    // The `+ 1` skips the leading column. For a grid starting at `F`, 15 days stand in `G`, 30 in
    // `H` and 45 in `I`. The index alone links days to columns, so the array has to follow the
    // sheet from left to right.
    const locks = [15, 30, 45].map((days, lock) => ({ column: column(first, lock + 1), days }));
    // `slice(1)` drops the column letter and keeps the row, so `B14` becomes `J14` for the third
    // grid. This relies on a header with exactly one letter. `supported` starts as false, so a
    // product has to be opted in through the helper below.
    return { key, sheet, title, header: first + header.slice(1), lastRow, locks, supported: false };
  });
}

/**
 * Takes the same arguments as `block`, and its type follows that function's parameters. The flag
 * holds for the whole call, so a row with both kinds is split: on "Govt", the two USDA grids start
 * at `A98` and the two unsupported ones go on from `I98`. It is set after the spread, which would
 * otherwise put back the false from `block`.
 */
const supported = (...grids: Parameters<typeof block>) => block(...grids).map((grid) => ({ ...grid, supported: true }));

/** Stand-ins until these sheets are read: four grids side by side, 20 rows each, from the given row down. */
function unlocated(sheet: string, firstRow: number, titles: Titles): UwmGrid[] {
  // Titles fill a line of four grids from left to right and then go on below, so their order
  // decides both column and row. A title added in the middle moves the later ones, while one added
  // at the end moves none. `flatMap` joins the one-grid arrays that `block` returns.
  return Object.entries(titles).flatMap(([key, title], index) => {
    // After every fourth title the row drops by 22, the 20 rows of a grid and two more before the
    // next header. From row 12, index 0 to 3 get header row 12, index 4 to 7 row 34 and index 8 to
    // 11 row 56. The 44 "Plus CYP" grids make eleven lines, the last headed in row 232.
    const row = firstRow + Math.floor(index / 4) * 22;
    // The column is worked out here because `block` sees one title at a time, which makes its own
    // index 0. Index 5 from row 12 gives header `E34`, last row 53 and lock columns `F`, `G` and
    // `H`. `row + 19` counts the header as the first of the 20 rows.
    return block(sheet, `${column("A", (index % 4) * 4)}${row}`, row + 19, { [key]: title });
  });
}

/**
 * Down payment assistance is priced for 30 days only. The last rows are stand-ins; the four grids that have nothing
 * below their header are taken to be those for USDA loans.
 */
function assistance(headerRow: number, lastRow: number, titles: Titles): UwmGrid[] {
  // All three lock columns are laid out before the filter runs, so the one that is kept has the
  // right letter: the grid headed at `B15` has its 30-day prices in `D`, not in `C`. For a
  // `-usda-` grid `lastRow` equals the header row: with header row 15 the first four grids end in
  // row 24, but the one at `R15` ends in row 15. A loop from the row below the header to `lastRow`
  // then runs zero times.
  return block("DPA Products", `B${headerRow}`, lastRow, titles).map((grid) => ({
    ...grid,
    lastRow: grid.key.includes("-usda-") ? headerRow : lastRow,
    locks: grid.locks.filter(({ days }) => days === 30),
  }));
}

/**
 * The last rows of unsupported grids, and which of them stand under rows 124 and 146 of "Conv", are taken over from the
 * blocks around them and want checking against a workbook before prices are read there.
 */
export const uwmGrids: readonly UwmGrid[] = [
  ...supported("Conv", "B14", 33, {
    "elite-fixed-21-30": "ELITE 21-30 YEAR",
    "elite-fixed-16-20-year": "ELITE 16-20 YEAR",
    "elite-fixed-11-15-year": "ELITE 11-15 YEAR",
    "elite-fixed-8-10-year": "ELITE 8-10 YEAR",
  }),
  ...supported("Conv", "B37", 56, {
    "elite-fixed-high-balance-21-30-year": "ELITE HIGH BALANCE 21-30 YEAR",
    "elite-fixed-high-balance-16-20-year": "ELITE HIGH BALANCE 16-20 YEAR",
    "elite-fixed-high-balance-11-15-year": "ELITE HIGH BALANCE 11-15 YEAR",
    "elite-fixed-high-balance-8-10-year": "ELITE HIGH BALANCE 8-10 YEAR",
  }),
  ...supported("Conv", "B60", 79, {
    "conf-conv-21-30-year": "CONF CONV 21-30 YEAR",
    "conf-conv-16-20-year": "CONF CONV 16-20 YEAR",
    "conf-conv-11-15-year": "CONF CONV 11-15 YEAR",
    "conf-conv-8-10-year": "CONF CONV 8-10 YEAR",
  }),
  ...supported("Conv", "B82", 101, {
    "high-balance-21-30-year": "HIGH BALANCE 21-30 YEAR",
    "high-balance-16-20-year": "HIGH BALANCE 16-20 YEAR",
    "high-balance-11-15-year": "HIGH BALANCE 11-15 YEAR",
    "high-balance-8-10-year": "HIGH BALANCE 8-10 YEAR",
  }),
  ...block("Conv", "B104", 123, {
    "otc-new-const-conv-30y": "OTC New Const Conv 30Y",
    "otc-new-const-high-balance-conv-30y": "OTC New Const High Balance Conv 30Y",
    "otc-new-const-conv-15y": "OTC New Const Conv 15Y",
    "otc-new-const-high-balance-conv-15y": "OTC New Const High Balance Conv 15Y",
  }),
  ...block("Conv", "B124", 143, {
    "homeready-home-possible": "HOMEREADY / HOME POSSIBLE",
    "homeone-refinow-refi-possible-30yr": "HOMEONE / REFINOW / REFI POSSIBLE 30YR",
    "conv-cash-out-90-30-year": "CONV CASH-OUT 90 - 30 YEAR",
  }),
  ...block("Conv", "B146", 165, {
    "homeready-high-balance-30-year": "HOMEREADY HIGH BALANCE 30 YEAR",
  }),
  ...supported("Conv ARM", "C13", 27, {
    "elite-5-6-sofr-arm": "ELITE 5/6 SOFR ARM",
    "elite-7-6-sofr-arm": "ELITE 7/6 SOFR ARM",
    "elite-10-6-sofr-arm": "ELITE 10/6 SOFR ARM",
  }),
  ...supported("Conv ARM", "C30", 44, {
    "high-balance-elite-5-6-sofr-arm": "HIGH BALANCE ELITE 5/6 SOFR ARM",
    "high-balance-elite-7-6-sofr-arm": "HIGH BALANCE ELITE 7/6 SOFR ARM",
    "high-balance-elite-10-6-sofr-arm": "HIGH BALANCE ELITE 10/6 SOFR ARM",
  }),
  ...supported("Conv ARM", "C46", 60, {
    "5-6-sofr-arm": "5/6 SOFR ARM",
    "7-6-sofr-arm": "7/6 SOFR ARM",
    "10-6-sofr-arm": "10/6 SOFR ARM",
  }),
  ...supported("Conv ARM", "C62", 76, {
    "high-balance-5-6-sofr-arm": "HIGH BALANCE 5/6 SOFR ARM",
    "high-balance-7-6-sofr-arm": "HIGH BALANCE 7/6 SOFR ARM",
    "high-balance-10-6-sofr-arm": "HIGH BALANCE 10/6 SOFR ARM",
  }),
  ...block("Conv ARM", "C78", 92, {
    "otc-new-const-7-6-sofr-arm": "OTC New Const 7/6 SOFR ARM",
    "otc-new-const-high-balance-7-6-sofr-arm": "OTC New Const High Balance 7/6 SOFR ARM",
    "otc-new-const-10-6-sofr-arm": "OTC New Const 10/6 SOFR ARM",
    "otc-new-const-high-balance-10-6-sofr-arm": "OTC New Const High Balance 10/6 SOFR ARM",
  }),
  ...supported("Govt", "A10", 29, {
    "elite-va-fixed-rate-16-30-year": "ELITE VA FIXED RATE 16-30 YEAR",
    "elite-va-fixed-rate-8-15-year": "ELITE VA FIXED RATE 8-15 YEAR",
    "elite-va-jumbo-16-30-year": "ELITE VA JUMBO 16-30 YEAR",
    "elite-va-jumbo-8-15-year": "ELITE VA JUMBO 8-15 YEAR",
  }),
  ...supported("Govt", "A32", 51, {
    "elite-fha-fixed-rate-16-30-year": "ELITE FHA FIXED RATE 16-30 YEAR",
    "elite-fha-fixed-rate-8-15-year": "ELITE FHA FIXED RATE 8-15 YEAR",
    "elite-fha-jumbo-16-30-year": "ELITE FHA JUMBO 16-30 YEAR",
    "elite-fha-jumbo-8-15-year": "ELITE FHA JUMBO 8-15 YEAR",
  }),
  ...supported("Govt", "A55", 74, {
    "va-fixed-rate-16-30-year": "VA FIXED RATE 16-30 YEAR",
    "va-fixed-rate-8-15-year": "VA FIXED RATE 8-15 YEAR",
    "va-jumbo-16-30-year": "VA JUMBO 16-30 YEAR",
    "va-jumbo-8-15-year": "VA JUMBO 8-15 YEAR",
  }),
  ...supported("Govt", "A76", 95, {
    "fha-fixed-rate-16-30-year": "FHA FIXED RATE 16-30 YEAR",
    "fha-fixed-rate-8-15-year": "FHA FIXED RATE 8-15 YEAR",
    "fha-jumbo-16-30-year": "FHA JUMBO 16-30 YEAR",
    "fha-jumbo-8-15-year": "FHA JUMBO 8-15 YEAR",
  }),
  ...supported("Govt", "A98", 117, {
    "usda-30-elite-year-fixed": "USDA 30 ELITE YEAR FIXED",
    "usda-30-year-fixed": "USDA 30 YEAR FIXED",
  }),
  ...block("Govt", "I98", 117, {
    "otc-new-const-va-30y": "OTC New Const VA 30Y",
    "otc-new-const-va-jumbo-30y": "OTC New Const VA Jumbo 30Y",
  }),
  ...supported("Govt ARM", "A10", 25, {
    "va-elite-5-1-arms": "VA Elite 5/1 ARMs",
    "va-elite-3-1-arms": "VA Elite 3/1 ARMs",
    "va-elite-jumbo-5-1-arms": "VA Elite Jumbo 5/1 ARMs",
    "va-elite-jumbo-3-1-arms": "VA Elite Jumbo 3/1 ARMs",
  }),
  ...supported("Govt ARM", "A27", 42, {
    "fha-elite-5-1-arms": "FHA Elite 5/1 ARMs",
    "fha-elite-3-1-arms": "FHA Elite 3/1 ARMs",
    "fha-elite-jumbo-5-1-arms": "FHA Elite Jumbo 5/1 ARMs",
    "fha-elite-jumbo-3-1-arms": "FHA Elite Jumbo 3/1 ARMs",
  }),
  ...supported("Govt ARM", "A45", 60, {
    "va-5-1-arms": "VA 5/1 ARMs",
    "va-3-1-arms": "VA 3/1 ARMs",
    "va-jumbo-5-1-arms": "VA Jumbo 5/1 ARMs",
    "va-jumbo-3-1-arms": "VA Jumbo 3/1 ARMs",
  }),
  ...supported("Govt ARM", "A62", 77, {
    "fha-5-1-arms": "FHA 5/1 ARMs",
    "fha-3-1-arms": "FHA 3/1 ARMs",
    "fha-jumbo-5-1-arms": "FHA Jumbo 5/1 ARMs",
    "fha-jumbo-3-1-arms": "FHA Jumbo 3/1 ARMs",
  }),
  ...unlocated("Jumbo", 12, {
    "jumbo-blue-30-year": "Blue (30 Year)",
    "jumbo-yellow-30-year": "Yellow (30 Year)",
    "jumbo-green-30-year": "Green (30 Year)",
    "jumbo-white-15-year": "White (15 Year)",
    "jumbo-pink-30-year": "Pink (30 Year)",
    "jumbo-purple-30-year": "Purple (30 Year)",
    "jumbo-prime-jumbo-30yr-released-interest-only": "Prime Jumbo 30Yr (Released) Interest Only",
    "jumbo-purple-40-year": "Purple (40 Year)",
    "jumbo-purple-40yr-10yr-io": "Purple (40Yr - 10Yr IO)",
    "jumbo-pink-40-year": "Pink (40 Year)",
    "jumbo-pink-40yr-10yr-io": "Pink (40Yr - 10Yr IO)",
    "jumbo-prime-jumbo-max-7-6-arm": "Prime Jumbo Max 7/6 ARM",
    "jumbo-prime-jumbo-max-10-6-arm": "Prime Jumbo Max 10/6 ARM",
    "jumbo-prime-jumbo-5-6-arm-released": "PRIME JUMBO 5/6 ARM (Released)",
    "jumbo-prime-jumbo-7-6-arm-released": "PRIME JUMBO 7/6 ARM (Released)",
    "jumbo-prime-jumbo-10-6-arm-released": "PRIME JUMBO 10/6 ARM (Released)",
  }),
  ...block("Jumbo (2)", "D12", 31, {
    "heloc-heloc-30-year-3yr-5yr-draw-and-heloc-pink": "HELOC 30 Year 3Yr & 5Yr Draw and HELOC - Pink",
  }),
  ...block("Jumbo (2)", "L12", 31, {
    "heloc-heloc-20-year-3yr-5yr-draw-and-heloc-yellow": "HELOC 20 Year 3Yr & 5Yr Draw and HELOC - Yellow",
  }),
  ...unlocated("Jumbo (2)", 34, {
    "bank-statement-pink-30": "Pink",
    "bank-statement-blue-30": "Blue",
    "bank-statement-orange-30": "Orange",
    "bank-statement-yellow-30": "Yellow",
    "bank-statement-orange-40-year-io": "Orange 40 Year IO",
    "bank-statement-yellow-40-year-io": "Yellow 40 Year IO",
    "bank-statement-yellow-40-year": "Yellow 40 Year",
    "bank-statement-blue-40-year-io": "Blue 40 Year IO",
    "bank-statement-blue-40-year": "Blue 40 Year",
    "investor-flex-pink-30": "Pink",
    "investor-flex-blue-30": "Blue",
    "investor-flex-orange-30": "Orange",
    "investor-flex-yellow-30": "Yellow",
    "investor-flex-orange-40-year-io": "Orange 40 Year IO",
    "investor-flex-yellow-40-year-io": "Yellow 40 Year IO",
    "investor-flex-yellow-40-year": "Yellow 40 Year",
    "investor-flex-blue-40-year-io": "Blue 40 Year IO",
    "investor-flex-blue-40-year": "Blue 40 Year",
  }),
  ...unlocated("HEL & Doctor Loans", 12, {
    "hel-standalone-piggyback-30-yr-pink": "HEL Standalone & Piggyback 30 Yr - Pink",
    "hel-standalone-piggyback-20-yr-pink": "HEL Standalone & Piggyback 20 Yr - Pink",
    "hel-standalone-piggyback-10-30-yr-yellow": "HEL Standalone & Piggyback 10-30 Yr - Yellow",
    "doctor-loan-30-year-fixed-teal": "Doctor Loan 30 Year Fixed - Teal",
    "doctor-loan-30-year-fixed-pink": "Doctor Loan 30 Year Fixed - Pink",
    "doctor-loan-30-year-fixed-silver": "Doctor Loan 30 Year Fixed - Silver",
    "doctor-loan-15-year-fixed-teal": "Doctor Loan 15 Year Fixed - Teal",
    "doctor-loan-15-year-fixed-pink": "Doctor Loan 15 Year Fixed - Pink",
    "doctor-loan-10-6-arm-teal": "Doctor Loan 10/6 ARM - Teal",
    "doctor-loan-7-6-arm-teal": "Doctor Loan 7/6 ARM - Teal",
    "doctor-loan-5-6-arm-teal": "Doctor Loan 5/6 ARM - Teal",
    "doctor-loan-10-6-arm-pink": "Doctor Loan 10/6 ARM - Pink",
    "doctor-loan-7-6-arm-pink": "Doctor Loan 7/6 ARM - Pink",
    "doctor-loan-5-6-arm-pink": "Doctor Loan 5/6 ARM - Pink",
    "doctor-loan-10-6-arm-silver": "Doctor Loan 10/6 ARM - Silver",
    "doctor-loan-7-6-arm-silver": "Doctor Loan 7/6 ARM - Silver",
    "doctor-loan-5-6-arm-silver": "Doctor Loan 5/6 ARM - Silver",
  }),
  ...unlocated("Plus CYP", 12, {
    "elite-21-30-year-plus-cyp": "ELITE 21-30 YEAR - Plus CYP",
    "elite-16-20-year-plus-cyp": "ELITE 16-20 YEAR - Plus CYP",
    "elite-11-15-year-plus-cyp": "ELITE 11-15 YEAR - Plus CYP",
    "elite-8-10-year-plus-cyp": "ELITE 8-10 YEAR - Plus CYP",
    "elite-high-balance-21-30-year-plus-cyp": "ELITE HIGH BALANCE 21-30 YEAR - Plus CYP",
    "elite-high-balance-16-20-year-plus-cyp": "ELITE HIGH BALANCE 16-20 YEAR - Plus CYP",
    "elite-high-balance-11-15-year-plus-cyp": "ELITE HIGH BALANCE 11-15 YEAR - Plus CYP",
    "elite-high-balance-8-10-year-plus-cyp": "ELITE HIGH BALANCE 8-10 YEAR - Plus CYP",
    "conf-conv-21-30-year-plus-cyp": "CONF CONV 21-30 YEAR - Plus CYP",
    "conf-conv-16-20-year-plus-cyp": "CONF CONV 16-20 YEAR - Plus CYP",
    "conf-conv-11-15-year-plus-cyp": "CONF CONV 11-15 YEAR - Plus CYP",
    "conf-conv-8-10-year-plus-cyp": "CONF CONV 8-10 YEAR - Plus CYP",
    "high-balance-21-30-year-plus-cyp": "HIGH BALANCE 21-30 YEAR - Plus CYP",
    "high-balance-16-20-year-plus-cyp": "HIGH BALANCE 16-20 YEAR - Plus CYP",
    "high-balance-11-15-year-plus-cyp": "HIGH BALANCE 11-15 YEAR - Plus CYP",
    "high-balance-8-10-year-plus-cyp": "HIGH BALANCE 8-10 YEAR - Plus CYP",
    "otc-new-const-conv-30y-plus-cyp": "OTC New Const Conv 30Y - Plus CYP",
    "otc-new-const-high-balance-conv-30y-plus-cyp": "OTC New Const High Balance Conv 30Y - Plus CYP",
    "otc-new-const-conv-15y-plus-cyp": "OTC New Const Conv 15Y - Plus CYP",
    "otc-new-const-high-balance-conv-15y-plus-cyp": "OTC New Const High Balance Conv 15Y - Plus CYP",
    "conv-cash-out-90-30-year-plus-cyp": "CONV CASH-OUT 90 - 30 YEAR - Plus CYP",
    "home-ready-home-possible-borrowsmart-plus-cyp": "HOME READY / HOME POSSIBLE / BORROWSMART - Plus CYP",
    "homeone-refinow-refi-possible-30-year-plus-cyp": "HOMEONE / REFINOW / REFI POSSIBLE 30 YEAR - Plus CYP",
    "home-ready-home-possible-high-balance-30-year-plus-cyp":
      "HOME READY/HOME POSSIBLE HIGH BALANCE 30 YEAR - Plus CYP",
    "elite-va-fixed-rate-16-30-year-plus-cyp": "ELITE VA FIXED RATE 16-30 YEAR - Plus CYP",
    "elite-va-fixed-rate-8-15-year-plus-cyp": "ELITE VA FIXED RATE 8-15 YEAR - Plus CYP",
    "elite-va-jumbo-16-30-year-plus-cyp": "ELITE VA JUMBO 16-30 YEAR - Plus CYP",
    "elite-va-jumbo-8-15-year-plus-cyp": "ELITE VA JUMBO 8-15 YEAR - Plus CYP",
    "elite-fha-fixed-rate-16-30-year-plus-cyp": "ELITE FHA FIXED RATE 16-30 YEAR - Plus CYP",
    "elite-fha-fixed-rate-8-15-year-plus-cyp": "ELITE FHA FIXED RATE 8-15 YEAR - Plus CYP",
    "elite-fha-jumbo-16-30-year-plus-cyp": "ELITE FHA JUMBO 16-30 YEAR - Plus CYP",
    "elite-fha-jumbo-8-15-year-plus-cyp": "ELITE FHA JUMBO 8-15 YEAR - Plus CYP",
    "va-fixed-rate-16-30-year-plus-cyp": "VA FIXED RATE 16-30 YEAR - Plus CYP",
    "va-fixed-rate-8-15-year-plus-cyp": "VA FIXED RATE 8-15 YEAR - Plus CYP",
    "va-jumbo-16-30-year-plus-cyp": "VA JUMBO 16-30 YEAR - Plus CYP",
    "va-jumbo-8-15-year-plus-cyp": "VA JUMBO 8-15 YEAR - Plus CYP",
    "fha-fixed-rate-16-30-year-plus-cyp": "FHA FIXED RATE 16-30 YEAR - Plus CYP",
    "fha-fixed-rate-8-15-year-plus-cyp": "FHA FIXED RATE 8-15 YEAR - Plus CYP",
    "fha-jumbo-16-30-year-plus-cyp": "FHA JUMBO 16-30 YEAR - Plus CYP",
    "fha-jumbo-8-15-year-plus-cyp": "FHA JUMBO 8-15 YEAR - Plus CYP",
    "usda-30-elite-year-fixed-plus-cyp": "USDA 30 ELITE YEAR FIXED - Plus CYP",
    "usda-30-year-fixed-plus-cyp": "USDA 30 YEAR FIXED - Plus CYP",
    "otc-new-const-va-30y-plus-cyp": "OTC New Const VA 30Y - Plus CYP",
    "otc-new-const-va-jumbo-30y-plus-cyp": "OTC New Const VA Jumbo 30Y - Plus CYP",
  }),
  ...assistance(15, 24, {
    "home-sweet-tx-30y-2-gt-80": "Home Sweet TX 30Y 2% >80",
    "home-sweet-tx-30y-2-lte-80": "Home Sweet TX 30Y 2% <=80%",
    "home-sweet-tx-fha-30y-2-dpa": "Home Sweet TX FHA 30Y 2% DPA",
    "home-sweet-tx-va-30y-2-dpa": "Home Sweet TX VA 30Y 2% DPA",
    "home-sweet-tx-usda-30y-2-dpa": "Home Sweet TX USDA 30Y 2% DPA",
  }),
  ...assistance(27, 38, {
    "home-sweet-tx-30y-3-gt-80": "Home Sweet TX 30Y 3% >80",
    "home-sweet-tx-30y-3-lte-80": "Home Sweet TX 30Y 3% <=80%",
    "home-sweet-tx-fha-30y-3-dpa": "Home Sweet TX FHA 30Y 3% DPA",
    "home-sweet-tx-va-30y-3-dpa": "Home Sweet TX VA 30Y 3% DPA",
    "home-sweet-tx-usda-30y-3-dpa": "Home Sweet TX USDA 30Y 3% DPA",
  }),
  ...assistance(41, 54, {
    "home-sweet-tx-30y-4-gt-80": "Home Sweet TX 30Y 4% >80",
    "home-sweet-tx-30y-4-lte-80": "Home Sweet TX 30Y 4% <=80%",
    "home-sweet-tx-fha-30y-4-dpa": "Home Sweet TX FHA 30Y 4% DPA",
    "home-sweet-tx-va-30y-4-dpa": "Home Sweet TX VA 30Y 4% DPA",
    "home-sweet-tx-usda-30y-4-dpa": "Home Sweet TX USDA 30Y 4% DPA",
  }),
  ...assistance(57, 70, {
    "home-sweet-tx-conv-30y-5-gt-80": "Home Sweet TX Conv 30Y 5% >80",
    "home-sweet-tx-conv-30y-5-lte-80": "Home Sweet TX Conv 30Y 5% <=80%",
    "home-sweet-tx-fha-30y-5-dpa": "Home Sweet TX FHA 30Y 5% DPA",
    "home-sweet-tx-va-30y-5-dpa": "Home Sweet TX VA 30Y 5% DPA",
    "home-sweet-tx-usda-30y-5-dpa": "Home Sweet TX USDA 30Y 5% DPA",
  }),
  ...block("Non-Warrantable Condo", "C12", 37, {
    "conv-non-warrantable-condo-30-year": "Conv Non-Warrantable Condo 30 Year",
  }),
];
