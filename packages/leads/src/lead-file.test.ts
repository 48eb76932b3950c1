import { expect, test } from "vitest";
import { eachRow, readLeadFile, shortenedColumns } from "./lead-file";
import { writeCsv } from "./write-csv";

const utf8 = (text: string) => new TextEncoder().encode(text);
/** One byte a letter, as the Western code page has it for these. */
const western = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));
const utf16 = (text: string) => new Uint8Array(Uint16Array.from(`\uFEFF${text}`, (unit) => unit.charCodeAt(0)).buffer);

const JOSE = { columnNames: ["Name", "City"], rows: [["José", "Peña, NM"]] };

test.each<[what: string, bytes: Uint8Array, file: { columnNames: string[]; rows: string[][] }]>([
  ["commas", utf8('Name,City\r\nJosé,"Peña, NM"\r\n'), JOSE],
  ["a byte order mark", utf8('\uFEFFName,City\nJosé,"Peña, NM"'), JOSE],
  ["the Western code page with semicolons", western("Name;City\r\nJosé;Peña, NM\r\n"), JOSE],
  ["a spreadsheet's Unicode text", utf16("Name\tCity\r\nJosé\tPeña, NM\r\n"), JOSE],
  ["a line that names the separator", utf8("sep=|\nName|City\nJosé|Peña, NM"), JOSE],
  [
    "more commas than semicolons between cells",
    utf8(`Leads, May 2026\nName;Prices${"\nPeña, José;1,5, 2,5".repeat(5)}`),
    { columnNames: ["Name", "Prices"], rows: Array(5).fill(["Peña, José", "1,5, 2,5"]) },
  ],
  [
    "titles above",
    utf8('Leads of May,,\n\n"From Acme, 2026",,\nName,City,Zip\nJosé,Peña,1\nAda,,2'),
    {
      columnNames: ["Name", "City", "Zip"],
      rows: [
        ["José", "Peña", "1"],
        ["Ada", "", "2"],
      ],
    },
  ],
  [
    "rows that end early, and blank ones",
    utf8("Name,City,Zip\nJosé\n , ,\nAda,Columbus"),
    {
      columnNames: ["Name", "City", "Zip"],
      rows: [
        ["José", "", ""],
        ["Ada", "Columbus", ""],
      ],
    },
  ],
  [
    "a comma at the end of each line",
    utf8("Name,City,\nJosé,Peña,\nAda,Columbus,"),
    {
      columnNames: ["Name", "City"],
      rows: [
        ["José", "Peña"],
        ["Ada", "Columbus"],
      ],
    },
  ],
  [
    "a column of dates with the day first, beside one with the month first and one with both",
    utf8("Born,Sent,Seen\n12/1/1980,12/1/2026,13/1/26\nopen,12/31/2026,1/13/26\n13/1/1980 0:00,,2/1/26"),
    {
      columnNames: ["Born", "Sent", "Seen"],
      rows: [
        ["1/12/1980", "12/1/2026", "13/1/26"],
        ["open", "12/31/2026", "1/13/26"],
        ["1/13/1980 0:00", "", "2/1/26"],
      ],
    },
  ],
  [
    "columns of one name",
    utf8("Phone,Phone,Phone_1,,__proto__\n1,2,3,4,5"),
    {
      columnNames: ["Phone", "Phone_2", "Phone_1", "Column 4", "__proto__"],
      rows: [["1", "2", "3", "4", "5"]],
    },
  ],
  [
    "a line break in quotes",
    utf8('Name,Note\nJosé,"first\r\nsecond ""quoted"""'),
    {
      columnNames: ["Name", "Note"],
      rows: [["José", 'first\nsecond "quoted"']],
    },
  ],
  ["one column", utf8("Name\nJosé"), { columnNames: ["Name"], rows: [["José"]] }],
])("reads %s", (_what, bytes, file) => {
  expect(readLeadFile(bytes)).toMatchObject(file);
});

test("knows where each row stands for a member who looks it up in a spreadsheet", () => {
  const text = 'Leads of May,,\n\nName,City,Note\nJosé,Peña,"two\nlines"\n,,\n\nAda,Columbus,';
  expect(readLeadFile(utf8(text)).lines).toEqual([4, 7]);
});

test("finds the columns whose numbers a spreadsheet has shortened", () => {
  const file = readLeadFile(utf8("Phone,Note,Value\n614-555-0123,E+ grade,450000\n6.14555E+09,,"));
  expect(shortenedColumns(file)).toEqual([["Phone", "6.14555E+09"]]);
});

test.each([
  ["", "The CSV is empty. Choose a file with leads."],
  ["Name,City\n\n , \n", "The CSV is empty. Choose a file with leads."],
  // The comma has shifted the row by one.
  ["Name,City\nJosé,Peña, NM", "The CSV has invalid rows. Check the file & upload it again."],
  ['Name,City\n"José,Peña\nAda,Columbus', "The CSV has invalid rows. Check the file & upload it again."],
  ["PK\u0003\u0004\u0014\0\nxl/workbook.xml", "The CSV has invalid rows. Check the file & upload it again."],
])("refuses %j", (text, sentence) => {
  expect(() => readLeadFile(utf8(text))).toThrow(sentence);
});

test("reads what it has written, as it was", () => {
  const names = ["primaryBorrower.phone", "__proto__", "subjectProperty.estimatedValue"];
  const written = writeCsv(names, [["+16145550123", '=1+1, "two"\nlines', 350_000.5]]);
  const file = readLeadFile(utf8(written));
  expect([...eachRow(file, names)].map((row) => names.map((name) => row[name]))).toEqual([
    ["+16145550123", '=1+1, "two"\nlines', "350000.5"],
  ]);
});
