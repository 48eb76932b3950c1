/*
 * Holds the investor's product catalogue as plain data and flattens it into one list sorted by
 * code. Each family entry carries what its products share, while each row carries what sets one
 * product apart; the two are joined by the family key. Rows are built by two helpers, one for
 * fixed and one for adjustable rates, which merge small reusable trait objects into a fresh row.
 * The final list adds the key to each row as `family`, so a reader goes from a spec back to
 * NEWREZ_FAMILIES for its group, provider and programs. All of this runs once, when the module
 * loads.
 */
import type { PricingInputs } from "@velto/definitions/pricing-inputs";

/**
 * Takes the type of one pricing input without null and undefined. The catalogue thus spells its
 * values as the pricing inputs do: a misspelt program or documentation type, or an input that has
 * been renamed, stops the build instead of producing a product that never matches.
 */
type FactOf<Name extends keyof PricingInputs> = NonNullable<PricingInputs[Name]>;

/**
 * What the products of one family have in common. Neither the provider nor the program identifies
 * a family, even when taken together: `ami` and `conventional` are both conventional with the
 * standard program, and `everglades` and `yosemite` are both conventional with jumbo. Code that
 * needs the family must use its key.
 */
interface Family {
  /** Names the family in messages too. */
  readonly group: string;
  /**
   * Absent for `homeEquity`, `hud184` and `medical`, whose program alone describes them. A reader
   * has to treat absence as no statement about the provider.
   */
  readonly programProvider?: FactOf<"programProvider">;
  /**
   * More than one entry means that the same products serve several programs. The rows of `fha`,
   * for instance, stand for the standard loan and both streamline variants, with no separate row
   * for each.
   */
  readonly programs: readonly FactOf<"productProgram">[];
  /** Its products are split into standard and high balances. */
  readonly usesHighBalance?: boolean;
}

/**
 * `satisfies` checks each entry against Family yet keeps the exact keys, from which NewRezFamily
 * is derived; annotating the constant as a Record of strings would turn that key type into plain
 * `string`. The high-balance flag describes the family and promises no high-balance row:
 * `homePossible` and `mhAdvantage` set it although their rows are all without the trait. In the
 * other direction, the families whose rows do carry the trait all set the flag, and a new row
 * should keep to that.
 */
const families = {
  ami: { group: "AMI Conventional", programProvider: "conventional", programs: ["standard"], usesHighBalance: true },
  conventional: {
    group: "Conventional",
    programProvider: "conventional",
    programs: ["standard"],
    usesHighBalance: true,
  },
  everglades: { group: "Everglades Jumbo AUS", programProvider: "conventional", programs: ["jumbo"] },
  fha: {
    group: "FHA",
    programProvider: "fha",
    programs: ["standard", "fhaStreamline", "fhaCreditQualifyingStreamline"],
    usesHighBalance: true,
  },
  fha203h: { group: "FHA 203(h)", programProvider: "fha", programs: ["fha203h"], usesHighBalance: true },
  homeEquity: { group: "Stand Alone Second", programs: ["homeEquity"] },
  homePossible: {
    group: "Home Possible",
    programProvider: "conventional",
    programs: ["homePossible"],
    usesHighBalance: true,
  },
  homeReady: { group: "HomeReady", programProvider: "conventional", programs: ["homeReady"], usesHighBalance: true },
  hud184: { group: "HUD Section 184", programs: ["hud184"] },
  medical: { group: "Medical Professional", programs: ["medicalProfessional"] },
  mhAdvantage: {
    group: "MH Advantage",
    programProvider: "conventional",
    programs: ["mhAdvantage"],
    usesHighBalance: true,
  },
  newrezExpress: {
    group: "NewrezExpress",
    programProvider: "conventional",
    programs: ["newrezExpress"],
    usesHighBalance: true,
  },
  refiNow: { group: "RefiNow", programProvider: "conventional", programs: ["refiNow"], usesHighBalance: true },
  refiPossible: {
    group: "Refi Possible",
    programProvider: "conventional",
    programs: ["refiPossible"],
    usesHighBalance: true,
  },
  rezPoolPlus: {
    group: "RezPool Plus",
    programProvider: "conventional",
    programs: ["rezPoolPlus"],
    usesHighBalance: true,
  },
  smartEdge: { group: "Smart Edge", programProvider: "nonQm", programs: ["standard"] },
  smartSelf: { group: "Smart Self", programProvider: "nonQm", programs: ["standard"] },
  smartVest: { group: "Smart Vest", programProvider: "nonQm", programs: ["dscr"] },
  smartVestPlatinum: { group: "Smart Vest Platinum", programProvider: "nonQm", programs: ["dscr"] },
  usda: { group: "USDA", programProvider: "usda", programs: ["standard"] },
  va: {
    group: "VA",
    programProvider: "va",
    programs: ["standard", "vaIrrrl", "vaCreditQualifyingIrrrl"],
    usesHighBalance: true,
  },
  yosemite: { group: "Yosemite AUS", programProvider: "conventional", programs: ["jumbo"] },
} satisfies Record<string, Family>;

/**
 * Follows the keys above, so adding a family there makes the build fail until ROWS has an entry
 * for it too.
 */
type NewRezFamily = keyof typeof families;

/**
 * The same object under a wider type. Through `families` itself, an entry that leaves out
 * `programProvider` or `usesHighBalance` has no such property in its type; here each key gives a
 * Family, and the optional fields can be read whichever key is used.
 */
export const NEWREZ_FAMILIES: Readonly<Record<NewRezFamily, Family>> = families;

/**
 * Features that tell apart products of the same family, rate type and length. An absent field
 * means that the product states nothing about it, so a reader must not confuse a missing value
 * with a negative one.
 */
interface Traits {
  /**
   * Typed as `true` alone, like `interestOnly` and `texasA6`, so the ordinary case has a single
   * spelling: the field is left out. In a family that uses high balances, a row without it is on
   * the standard side of the split.
   */
  readonly highBalance?: true;
  readonly interestOnly?: true;
  /**
   * Set on all Smart Edge rows and on most Smart Self rows. The two Smart Self products for one
   * year of self-employment leave it out and carry only the minimum months.
   */
  readonly documentation?: FactOf<"documentation">;
  /**
   * A lower bound in months, so the products named for one year of self-employment hold 12.
   */
  readonly minimumSelfEmploymentMonths?: number;
  /**
   * Length of the prepayment penalty in months, while product names give it in years: a three-year
   * penalty is 36 and a one-year penalty is 12. Products without the field name no penalty.
   */
  readonly prepaymentMonths?: number;
  /**
   * Has three states, unlike the `true` flags. Both Smart Vest families set it on each row, to
   * true for short-term rentals and false for the rest; other families leave it out because the
   * distinction does not apply to them.
   */
  readonly shortTermRental?: boolean;
  readonly texasA6?: true;
}

/**
 * One product as the rest of the program sees it: the row's own facts plus the key of its family.
 * Group, provider and programs are not copied here and have to be looked up in NEWREZ_FAMILIES.
 */
export interface NewRezProductSpec extends Traits {
  /**
   * Sort key of the exported list. The comparison there has no result for equal codes, so each
   * code should occur once across all families, not just within its own.
   */
  readonly code: string;
  readonly family: NewRezFamily;
  /**
   * Text for people; no field is derived from it. Some products differ only in code and name:
   * CHRF30 and CHRCSF30 are both 360-month fixed HomeReady rows with no traits, and CCRP30 and
   * CCRPD30 are such a pair too.
   */
  readonly name: string;
  readonly rateType: "fixed" | "arm";
  /**
   * Present on fixed-rate rows with a known length. Adjustable rows lack it, as do the two
   * refinance products whose length is passed as undefined, so code that filters by term must
   * allow for absence.
   */
  readonly termMonths?: number;
  /**
   * Months before the first rate adjustment, not the length of the loan. It is set on adjustable
   * rows only: 5/6 and 5/1 products hold 60, 7/6 hold 84 and 10/6 hold 120.
   */
  readonly armFixedMonths?: number;
}

/**
 * A row leaves out its family because the key it is listed under supplies it. The two can
 * therefore not contradict each other, and moving a row to another list is enough to change its
 * family.
 */
type Row = Omit<NewRezProductSpec, "family">;

/**
 * The trait objects from here on are shared by many rows. That works because the helpers only read
 * them and copy their fields into a new object. They must also stay above ROWS, whose rows are
 * built as soon as the module loads.
 */
const highBalance: Traits = { highBalance: true };
const interestOnly: Traits = { interestOnly: true };
const texasA6: Traits = { texasA6: true };
const shortTerm: Traits = { shortTermRental: true };
/**
 * States false outright instead of leaving the trait out, so that a long-term rental product can
 * be told from one for which the question does not arise.
 */
const longTerm: Traits = { shortTermRental: false };
const selfEmployedOneYear: Traits = { minimumSelfEmploymentMonths: 12 };
const fullDocumentation: Traits = { documentation: "full" };
const bank12: Traits = { documentation: "bank12" };
const bank24: Traits = { documentation: "bank24" };
const profitAndLoss: Traits = { documentation: "pnl" };
const assetDepletion: Traits = { documentation: "assetDepletion" };
const form1099: Traits = { documentation: "1099" };
/**
 * A function because the length varies by product; the other traits have one fixed value and can
 * be constants.
 */
const prepaymentPenalty = (prepaymentMonths: number): Traits => ({ prepaymentMonths });

/**
 * Builds a fixed-rate row, copying the traits from left to right, so a later trait would win if
 * two set the same field. An undefined term spreads to nothing, which leaves the key out
 * altogether instead of storing undefined. For example, NRSEF40IO passes 480 with `interestOnly`
 * and `fullDocumentation` and gets `termMonths` 480, `interestOnly` true and `documentation`
 * "full".
 */
const fixed = (code: string, termMonths: number | undefined, name: string, ...traits: Traits[]): Row =>
  Object.assign({ code, name, rateType: "fixed" as const, ...(termMonths && { termMonths }) }, ...traits);

/**
 * Counterpart of `fixed` for adjustable rates. Its second argument is also a number of months but
 * means the initial fixed period: CL7 passes 84 and gets `armFixedMonths` 84 with no `termMonths`.
 * Choosing the wrong helper would still compile and would file the number under the wrong meaning.
 */
const arm = (code: string, armFixedMonths: number, name: string, ...traits: Traits[]): Row =>
  Object.assign({ code, name, rateType: "arm" as const, armFixedMonths }, ...traits);

/**
 * The Record type demands a list for each family, so none can be forgotten. The order of families
 * and rows has no effect on the result, since the export sorts by code. Traits have to be passed
 * by hand even when the name already tells them: a row called interest-only without `interestOnly`
 * would pass as an amortising product. When adding a high-balance row, check that its family sets
 * `usesHighBalance`.
 */
const ROWS: Readonly<Record<NewRezFamily, readonly Row[]>> = {
  ami: [
    fixed("CAMIF10", 120, "AMI Conforming 10 Year Fixed"),
    fixed("CAMIF15", 180, "AMI Conforming 15 Year Fixed"),
    fixed("CAMIF30", 360, "AMI Conforming Fixed 30"),
    fixed("CAMIHBF30", 360, "AMI Conforming High Balance Fixed 30", highBalance),
    arm("CAMIL10", 120, "AMI Conforming 10 Year ARM"),
    arm("CAMIL5", 60, "AMI Conforming 5 Year ARM"),
  ],
  conventional: [
    fixed("CA6F10", 120, "Conforming Texas A6 Fixed 10", texasA6),
    fixed("CA6F15", 180, "Conforming Texas A6 Fixed 15", texasA6),
    fixed("CA6F20", 240, "Conforming Texas A6 Fixed 20", texasA6),
    fixed("CA6F30", 360, "Conforming Texas A6 Fixed 30", texasA6),
    fixed("CF10", 120, "Conforming Fixed 10"),
    fixed("CF15", 180, "Conforming Fixed 15"),
    fixed("CF20", 240, "Conforming Fixed 20"),
    fixed("CF25", 300, "Conforming Fixed 25"),
    fixed("CF30", 360, "Conforming Fixed 30"),
    fixed("CHBF15", 180, "Conforming High Balance Fixed 15", highBalance),
    fixed("CHBF20", 240, "Conforming High Balance Fixed 20", highBalance),
    fixed("CHBF30", 360, "Conforming High Balance Fixed 30", highBalance),
    arm("CHBL10", 120, "Conforming High Balance 10/6 Month SOFR ARM", highBalance),
    arm("CHBL5", 60, "Conforming High Balance 5/6 Month SOFR ARM", highBalance),
    arm("CHBL7", 84, "Conforming High Balance 7/6 Month SOFR ARM", highBalance),
    arm("CL10", 120, "Conforming 10/6 Month SOFR ARM"),
    arm("CL5", 60, "Conforming 5/6 Month SOFR ARM"),
    arm("CL7", 84, "Conforming 7/6 Month SOFR ARM"),
  ],
  everglades: [
    arm("JEG10A", 120, "Everglades Jumbo AUS 10/6 SOFR ARM"),
    arm("JEG5A", 60, "Everglades Jumbo AUS 5/6 SOFR ARM"),
    arm("JEG7A", 84, "Everglades Jumbo AUS 7/6 SOFR ARM"),
    fixed("JEGF30", 360, "Everglades Jumbo AUS 30 Year Fixed"),
  ],
  fha: [
    fixed("FF15", 180, "FHA Fixed 15"),
    fixed("FF20", 240, "FHA Fixed 20"),
    fixed("FF25", 300, "FHA Fixed 25"),
    fixed("FF30", 360, "FHA Fixed 30"),
    fixed("FHBF15", 180, "FHA High Balance Fixed 15", highBalance),
    fixed("FHBF30", 360, "FHA High Balance Fixed 30", highBalance),
    arm("FHBT5", 60, "FHA High Balance 5/1 CMT ARM", highBalance),
    arm("FT5", 60, "FHA 5/1 CMT ARM"),
  ],
  fha203h: [
    fixed("F203H15", 180, "203H Fixed 15"),
    fixed("F203H30", 360, "203H Fixed 30"),
    fixed("F203HHB15", 180, "203H High Balance Fixed 15", highBalance),
    fixed("F203HHBF30", 360, "203H High Balance Fixed 30", highBalance),
  ],
  homeEquity: [
    fixed("SASF15C", 180, "Stand Alone Second Fixed 15 Year C"),
    fixed("SASF20C", 240, "Stand Alone Second Fixed 20 Year C"),
    fixed("SASF30C", 360, "Stand Alone Second Fixed 30 Year C"),
  ],
  homePossible: [
    arm("CHMP10A", 120, "Conforming Home Possible 10/6 SOFR ARM"),
    arm("CHMP5A", 60, "Conforming Home Possible 5/6 SOFR ARM"),
    arm("CHMP7A", 84, "Conforming Home Possible 7/6 SOFR ARM"),
    fixed("CHMPF15", 180, "Conforming Home Possible Fixed 15"),
    fixed("CHMPF30", 360, "Conforming Home Possible Fixed 30"),
  ],
  homeReady: [
    arm("CHR10A", 120, "Conforming HomeReady 10/6 SOFR ARM"),
    arm("CHR5A", 60, "Conforming HomeReady 5/6 SOFR ARM"),
    arm("CHR7A", 84, "Conforming HomeReady 7/6 SOFR ARM"),
    fixed("CHRCSF30", 360, "Conforming HomeReady Community Second Fixed 30"),
    fixed("CHRF15", 180, "Conforming HomeReady Fixed 15"),
    fixed("CHRF30", 360, "Conforming HomeReady Fixed 30"),
    arm("CHRHB10A", 120, "Conforming HomeReady High Balance 10/6 SOFR ARM", highBalance),
    arm("CHRHB5A", 60, "Conforming HomeReady High Balance 5/6 SOFR ARM", highBalance),
    arm("CHRHB7A", 84, "Conforming HomeReady High Balance 7/6 SOFR ARM", highBalance),
    fixed("CHRHBF15", 180, "Conforming HomeReady High Balance Fixed 15", highBalance),
    fixed("CHRHBF30", 360, "Conforming HomeReady High Balance Fixed 30", highBalance),
  ],
  hud184: [fixed("HUD184FF15", 180, "HUD Section 184 Fixed 15"), fixed("HUD184FF30", 360, "HUD Section 184 Fixed 30")],
  medical: [
    arm("JRWTDR10A", 120, "Medical Professional Home Loan 10/6 ARM"),
    fixed("JRWTDR15", 180, "Medical Professional Home Loan 15 Year Fixed"),
    fixed("JRWTDR20", 240, "Medical Professional Home Loan 20 Year Fixed"),
    fixed("JRWTDR25", 300, "Medical Professional Home Loan 25 Year Fixed"),
    fixed("JRWTDR30", 360, "Medical Professional Home Loan 30 Year Fixed"),
    arm("JRWTDR5A", 60, "Medical Professional Home Loan 5/6 ARM"),
    arm("JRWTDR7A", 84, "Medical Professional Home Loan 7/6 ARM"),
  ],
  mhAdvantage: [
    arm("CMHADV10A", 120, "MH Advantage 10 Year SOFR ARM"),
    arm("CMHADV7A", 84, "MH Advantage 7 Year SOFR ARM"),
    fixed("CMHADVF15", 180, "MH Advantage 15 Year Fixed"),
    fixed("CMHADVF30", 360, "MH Advantage 30 Year Fixed"),
  ],
  newrezExpress: [
    fixed("CREF30", 360, "NewrezExpress Conforming Fixed 30"),
    fixed("CREHBF30", 360, "NewrezExpress High Balance Fixed 30", highBalance),
  ],
  refiNow: [fixed("CRENOWF30", undefined, "Fannie Mae Refi Now")],
  refiPossible: [fixed("CREPOSSF30", undefined, "Freddie Mac Refi Possible")],
  rezPoolPlus: [
    fixed("CCRP30", 360, "RezPool Plus Fixed 30"),
    fixed("CCRPD30", 360, "RezPool Plus DTS Fixed 30"),
    fixed("CCRPHB30", 360, "RezPool Plus High Balance Fixed 30", highBalance),
    fixed("CCRPHBD30", 360, "RezPool Plus High Balance DTS Fixed 30", highBalance),
  ],
  smartEdge: [
    fixed("NREAQF30IO", 360, "Smart Edge IO 30 Year Fixed Asset Qualifier", interestOnly, assetDepletion),
    fixed(
      "NREAQF40IO",
      480,
      "NRZ Smart Edge 40 Year Fixed Interest Only Asset Qualifier",
      interestOnly,
      assetDepletion,
    ),
    arm("NRSE10A", 120, "NRZ Smart Edge 10/6 SOFR ARM", fullDocumentation),
    arm("NRSE10IOA", 120, "NRZ Smart Edge IO 10/6 SOFR ARM", interestOnly, fullDocumentation),
    arm("NRSE5A", 60, "NRZ Smart Edge 5/6 SOFR ARM", fullDocumentation),
    arm("NRSE5IOA", 60, "NRZ Smart Edge IO 5/6 SOFR ARM", interestOnly, fullDocumentation),
    arm("NRSE7A", 84, "NRZ Smart Edge 7/6 SOFR ARM", fullDocumentation),
    arm("NRSE7IOA", 84, "NRZ Smart Edge IO 7/6 SOFR ARM", interestOnly, fullDocumentation),
    fixed("NRSEF30", 360, "NRZ Smart Edge 30 Year Fixed", fullDocumentation),
    fixed("NRSEF40IO", 480, "NRZ SmartEdge 40 Year Fixed Interest Only", interestOnly, fullDocumentation),
    arm("NRSESE10A", 120, "Smart Edge 1 year Self Employed 10/6 ARM", fullDocumentation, selfEmployedOneYear),
    arm("NRSESE5A", 60, "Smart Edge 1 year Self Employed 5/6 ARM", fullDocumentation, selfEmployedOneYear),
    fixed("NRSESEF30", 360, "Smart Edge 1 year Self Employed 30 year fixed", fullDocumentation, selfEmployedOneYear),
    fixed(
      "NRSESEF30IO",
      360,
      "Smart Edge 1 year Self Employed IO 30 year fixed",
      interestOnly,
      fullDocumentation,
      selfEmployedOneYear,
    ),
    fixed(
      "NRSESEF40IO",
      480,
      "Smart Edge 1 year Self Employed IO 40 year fixed",
      interestOnly,
      fullDocumentation,
      selfEmployedOneYear,
    ),
  ],
  smartSelf: [
    arm("NRSS10A1", 120, "NRZ Smart Self 10/6 SOFR ARM 1 Yr Bank Stmt", bank12),
    arm("NRSS10A2", 120, "NRZ Smart Self 10/6 SOFR ARM 2 Yr Bank Stmt.", bank24),
    arm("NRSS10IOA2", 120, "NRZ Smart Self IO 10/6 SOFR ARM 2 Yr Bank Stmt.", interestOnly, bank24),
    arm("NRSS5A1", 60, "NRZ Smart Self 5/6 SOFR ARM 1 Yr Bank Stmt.", bank12),
    arm("NRSS5A2", 60, "NRZ Smart Self 5/6 SOFR ARM 2 Yr Bank Stmt.", bank24),
    arm("NRSS5IOA2", 60, "NRZ Smart Self IO 5/6 SOFR ARM 2 Yr Bank Stmt.", interestOnly, bank24),
    arm("NRSS7A1", 84, "NRZ Smart Self 7/6 SOFR ARM 1 Yr Bank Stmt.", bank12),
    arm("NRSS7A2", 84, "NRZ Smart Self 7/6 SOFR ARM 2 Yr Bank Stmt.", bank24),
    fixed("NRSS99F301", 360, "Smart Self 30 Year Fixed 1 Year 1099", form1099),
    arm("NRSSA610A2", 120, "SmartSelf Texas A6 10/6 SOFR ARM 2 Yr Bank Stmnt.", bank24, texasA6),
    arm("NRSSA65A2", 60, "SmartSelf Texas A6 5/6 SOFR ARM 2 Yr Bank Stmnt.", bank24, texasA6),
    arm("NRSSA67A2", 84, "SmartSelf Texas A6 7/6 SOFR ARM 2 Yr Bank Stmnt.", bank24, texasA6),
    fixed("NRSSA6F301", 360, "SmartSelf Texas A6 30 Year Fixed 1 Yr Bank Stmnt.", bank12, texasA6),
    fixed("NRSSA6F302", 360, "SmartSelf Texas A6 30 Year Fixed 2 Yr Bank Stmnt.", bank24, texasA6),
    fixed("NRSSF301", 360, "NRZ Smart Self 30 Year Fixed 1 Yr Bank Stmt", bank12),
    fixed("NRSSF302", 360, "NRZ Smart Self 30 Year Fixed 2 Yr Bank Stmt.", bank24),
    fixed("NRSSF30IO1", 360, "NRZ Smart Self IO 30 Year Fixed 1 Yr Bank Stmt", interestOnly, bank12),
    fixed("NRSSF30IO2", 360, "NRZ Smart Self IO 30 Year Fixed 2 Yr Bank Stmt.", interestOnly, bank24),
    fixed("NRSSF40IO1", 480, "SmartSelf 40 Year Fixed I.O. 1 Yr Bank Stmnt.", interestOnly, bank12),
    fixed("NRSSF40IO2", 480, "SmartSelf 40 Fixed I.O. 2 Yr Bank Stmnt.", interestOnly, bank24),
    arm("NRSSPL10A", 120, "Smart Self P&L 10/6 ARM", profitAndLoss),
    arm("NRSSPL5A", 60, "Smart Self P&L 5/6 ARM", profitAndLoss),
    fixed("NRSSPLF30", 360, "Smart Self P&L 30 year fixed", profitAndLoss),
    fixed("NRSSPLF30IO", 360, "Smart Self P&L IO 30 year fixed", interestOnly, profitAndLoss),
    fixed("NRSSPLF40IO", 480, "Smart Self P&L IO 40 year fixed", interestOnly, profitAndLoss),
    arm("NRSSSE10A", 120, "Smart Self 1 year Self Employed 10/6 ARM", selfEmployedOneYear),
    fixed("NRSSSEF30IO", 360, "Smart Self 1 year Self Employed IO 30 year fixed", interestOnly, selfEmployedOneYear),
  ],
  smartVest: [
    arm("NRSV10A", 120, "NRZ Smart Vest 10/6 SOFR ARM", longTerm),
    arm("NRSV10IOA", 120, "NRZ Smart Vest IO 10/6 SOFR ARM", interestOnly, longTerm),
    arm("NRSV5A", 60, "NRZ Smart Vest 5/6 Year SOFR ARM", longTerm),
    arm("NRSV5IOA", 60, "NRZ Smart Vest IO 5/6 SOFR ARM", interestOnly, longTerm),
    arm("NRSV7A", 84, "NRZ Smart Vest 7/6 SOFR ARM", longTerm),
    arm("NRSV7AP3", 84, "Smart Vest 7/6 SOFR ARM W/3 Year PPP", prepaymentPenalty(36), longTerm),
    arm("NRSV7IOA", 84, "NRZ Smart Vest IO 7/6 SOFR ARM", interestOnly, longTerm),
    arm("NRSV7IOAP3", 84, "Smart Vest IO 7/6 SOFR ARM W/3 Year PPP", interestOnly, prepaymentPenalty(36), longTerm),
    fixed("NRSVF30", 360, "NRZ Smart Vest 30 Year Fixed", longTerm),
    fixed("NRSVF30IO", 360, "NRZ Smart Vest IO 30 Year Fixed", interestOnly, longTerm),
    fixed("NRSVF30IOSTR", 360, "NRZ Smart Vest Interest Only STR 30 Year Fixed", interestOnly, shortTerm),
    fixed("NRSVF30P1", 360, "NRZ Smart Vest 30 Year Fixed W/1 Year PPP", prepaymentPenalty(12), longTerm),
    fixed("NRSVF30STR", 360, "NRZ Smart Vest STR 30 Year Fixed", shortTerm),
    fixed("NRSVF40IO", 480, "NRZ SmartVest 40 Year Fixed Interest Only", interestOnly, longTerm),
    fixed("NRSVF40IOSTR", 480, "NRZ Smart Vest STR 40 Year Fixed Interest Only", interestOnly, shortTerm),
  ],
  smartVestPlatinum: [
    fixed("NRSVPF30", 360, "SmartVest Platinum 30yr Fixed", longTerm),
    fixed("NRSVPF30IO", 360, "SmartVest Platinum 30yr IO Fixed", interestOnly, longTerm),
    fixed("NRSVPF30IOSTR", 360, "Smart Vest Platinum Interest Only STR 30 Year Fixed", interestOnly, shortTerm),
    fixed("NRSVPF30STR", 360, "Smart Vest Platinum STR 30 Year Fixed", shortTerm),
    fixed("NRSVPF40IO", 480, "SmartVest Platinum 40yr IO Fixed", interestOnly, longTerm),
    fixed("NRSVPF40IOSTR", 480, "Smart Vest Platinum STR 40 Year Fixed Interest Only", interestOnly, shortTerm),
  ],
  usda: [fixed("USDAF30", 360, "USDA Rural Housing Fixed 30")],
  va: [
    fixed("VF15", 180, "VA Fixed 15"),
    fixed("VF20", 240, "VA Fixed 20"),
    fixed("VF25", 300, "VA Fixed 25"),
    fixed("VF30", 360, "VA Fixed 30"),
    fixed("VHBF15", 180, "VA High Balance Fixed 15", highBalance),
    fixed("VHBF30", 360, "VA High Balance Fixed 30", highBalance),
    arm("VHBT5", 60, "VA High Balance 5/1 ARM", highBalance),
    arm("VT5", 60, "VA 5/1 ARM"),
  ],
  yosemite: [
    arm("JRWTAUSA10", 120, "Yosemite AUS 10/6 ARM"),
    arm("JRWTAUSA5", 60, "Yosemite AUS 5/6 ARM"),
    fixed("JRWTAUSA6F20", 240, "Yosemite AUS A6 20 year", texasA6),
    fixed("JRWTAUSA6F25", 300, "Yosemite AUS A6 25 year", texasA6),
    fixed("JRWTAUSA6F30", 360, "Yosemite AUS A6 30 year", texasA6),
    arm("JRWTAUSA7", 84, "Yosemite AUS 7/6 ARM"),
    fixed("JRWTAUSF20", 240, "Yosemite AUS 20 year"),
    fixed("JRWTAUSF25", 300, "Yosemite AUS 25 year"),
    fixed("JRWTAUSF30", 360, "Yosemite AUS 30 year"),
  ],
};

/** In the order of their codes, as the investor lists them. */
export const NEWREZ_PRODUCT_SPECS: readonly NewRezProductSpec[] = (Object.keys(ROWS) as NewRezFamily[])
  .flatMap((family) => ROWS[family].map((row) => ({ ...row, family })))
  .toSorted((a, b) => (a.code < b.code ? -1 : 1));
