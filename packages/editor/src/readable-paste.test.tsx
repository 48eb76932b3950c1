import { expect, it } from "vitest";
import { readablePaste } from "./readable-paste";

const entry = (level: number, sign: string, text: string) =>
  `<p class=MsoListParagraph style='margin-left:.5in;mso-list:l0 level${level} lfo1'><![if !supportLists]><span
    style='mso-list:Ignore'>${sign}<span>&nbsp; </span></span><![endif]>${text}</p>`;

it.each([
  [
    "a sheet's cells stand in lines",
    "<table><caption>Plan</caption><tr><th>Who</th><th>What</th></tr><tr><td>Ann</td><td><b>Call</b></td></tr><tr><td></td></tr></table>",
    "<p>Plan</p><p>Who · What<br>Ann · <b>Call</b></p>",
  ],
  [
    "so do those that hold a paragraph each",
    "<table><tr><td><p>Ann</p></td><td><p></p></td><td><p>$5</p></td><td><p></p></td></tr></table><p>End</p>",
    "<p>Ann ·  · $5</p><p>End</p>",
  ],
  [
    "a page within a table stays a page",
    "<table><tr><td><p>Dear Ann,</p><ul><li>one</li></ul><table><tr><td>A</td><td>B</td></tr></table></td></tr></table>",
    "<div><p>Dear Ann,</p><ul><li>one</li></ul><p>A · B</p></div>",
  ],
  [
    "a word processor's lists are lists",
    `<p>Plan</p>${entry(1, "·", "one")}${entry(2, "o", "inner")}${entry(1, "·", "two")}${entry(1, "1.", "first")}<p>End</p>`,
    "<p>Plan</p><ul><li>one<ul><li>inner</li></ul></li><li>two</li></ul><ol><li>first</li></ol><p>End</p>",
  ],
  [
    "words beside a cell's paragraph stay with it",
    "<table><tr><td>Loan amount<p>$412,000</p></td><td><p>Rate</p></td></tr></table>",
    "<p>Loan amount $412,000  · Rate</p>",
  ],
  [
    "a list goes on after a remark",
    `${entry(1, "1.", "Call Ann")}<p>She was out.</p>${entry(1, "2.", "Write")}`,
    '<ol><li>Call Ann</li></ol><p>She was out.</p><ol start="2"><li>Write</li></ol>',
  ],
  ["the rest is left alone", "<p data-pm-slice='0 0 []'>Text", "<p data-pm-slice='0 0 []'>Text"],
])("%s", (_, copied, expected) => {
  expect(readablePaste(copied).replace(/<!--.*?-->/g, "")).toBe(expected);
});
