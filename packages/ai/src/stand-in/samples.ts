const PARAGRAPH = `A loan moves from the first call to the closing table in small steps, and each of them leaves something behind that the next one needs. The application names the people and the home, the documents show what they earn and own, and the underwriter weighs all of it against the rules of the investor. Whoever keeps these steps in order spends less time on the phone, because borrowers know what comes next and what is still missing. A short message at the right moment often saves a week at the end.`;

const LONG = Array.from({ length: 18 }, (_, index) => `### Step ${index + 1}\n\n${PARAGRAPH}`).join("\n\n");

/** Answers that show one kind of text each. */
export const SAMPLES: Record<string, string> = {
  table: `| Program | Down payment | Mortgage insurance |
| --- | ---: | --- |
| Conventional | 3% | Until 80% LTV |
| FHA | 3.5% | For the life of most loans |
| VA | 0% | None, a funding fee instead |
| USDA | 0% | Yearly fee |`,
  code: `The payment of a fixed loan is worked out like this:

\`\`\`ts
function monthlyPayment(amount: number, ratePercent: number, months: number): number {
  const rate = ratePercent / 1200;
  return rate === 0 ? amount / months : (amount * rate) / (1 - (1 + rate) ** -months);
}
\`\`\`

At \`6.25\` percent, 400,000 dollars over 360 months come to 2,462.87 a month.`,
  diagram: `\`\`\`mermaid
flowchart LR
  A[Lead] --> B[Application]
  B --> C[Processing]
  C --> D[Underwriting]
  D --> E[Closing]
\`\`\``,
  long: LONG,
};
