import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionArgs, FunctionReturnType } from "convex/server";

export type Borrower = FunctionReturnType<typeof api.loanPeople.listForLoan>[number];
export type Answers = NonNullable<FunctionArgs<typeof api.loanPeople.update>["declarations"]>;

type FieldsOf<Value> = {
  [Field in keyof Answers]-?: NonNullable<Answers[Field]> extends Value
    ? Value extends NonNullable<Answers[Field]>
      ? Field
      : never
    : never;
}[keyof Answers];

export type Question = {
  label: string;
  /** How deep it stands below the question that it depends on. */
  level?: number;
  /** Whom it is asked; everybody when left out. */
  appliesTo?: (answers: Partial<Answers>) => boolean;
} & (
  | { kind: "boolean"; field: FieldsOf<boolean> }
  | { kind: "word"; field: "intentToOccupyType" | "homeownerPastThreeYearsType" }
  | { kind: "choice"; field: "priorPropertyUsageType" | "priorPropertyTitleType"; items: Record<string, string> }
  | { kind: "amount"; field: "undisclosedBorrowedFundsAmountCents" }
  | { kind: "chapters"; field: "bankruptcyChapters" }
);

/** Stored value and label, in order. */
export const homeownerPropertyTypeItems = {
  PrimaryResidence: "Primary Residence",
  SecondHome: "Second Home",
  Investment: "Investment Property",
};
export const homeownerTitleItems = {
  Sole: "By Yourself",
  JointWithSpouse: "Jointly With Your Spouse",
  JointWithOtherThanSpouse: "Jointly With Another Person",
};
export const bankruptcyChapterItems = {
  ChapterSeven: "Chapter 7",
  ChapterEleven: "Chapter 11",
  ChapterTwelve: "Chapter 12",
  ChapterThirteen: "Chapter 13",
};

const willOccupy = ({ intentToOccupyType }: Partial<Answers>) => intentToOccupyType === "Yes";
const hasPriorOwnership = (answers: Partial<Answers>) =>
  willOccupy(answers) && answers.homeownerPastThreeYearsType === "Yes";

const yesOrNo = (field: FieldsOf<boolean>, label: string): Question => ({ kind: "boolean", field, label });

const propertyQuestions: readonly Question[] = [
  yesOrNo(
    "undisclosedMortgageApplicationIndicator",
    "Have you or will you be applying for a mortgage loan on another property (not the property securing this loan) on or before closing this transaction that is not disclosed on this loan application?",
  ),
  yesOrNo(
    "undisclosedCreditApplicationIndicator",
    "Have you or will you be applying for any new credit (e.g., installment loan, credit card, etc.) on or before closing this loan that is not disclosed on this application?",
  ),
  yesOrNo(
    "propertyProposedCleanEnergyLienIndicator",
    "Will this property be subject to a lien that could take priority over the first mortgage lien, such as a clean energy lien paid through your property taxes (e.g., the Property Assessed Clean Energy Program)?",
  ),
];

const financeQuestions: readonly Question[] = [
  yesOrNo(
    "undisclosedComakerOfNoteIndicator",
    "Are you a co-signer or guarantor on any debt or loan that is not disclosed on this application?",
  ),
  yesOrNo("outstandingJudgmentsIndicator", "Are there any outstanding judgments against you?"),
  yesOrNo("presentlyDelinquentIndicator", "Are you currently delinquent or in default on a Federal debt?"),
  yesOrNo(
    "partyToLawsuitIndicator",
    "Are you a party to a lawsuit in which you potentially have any personal financial liability?",
  ),
  yesOrNo(
    "priorPropertyDeedInLieuConveyedIndicator",
    "Have you conveyed title to any property in lieu of foreclosure in the past 7 years?",
  ),
  yesOrNo(
    "priorPropertyShortSaleCompletedIndicator",
    "Within the past 7 years, have you completed a pre-foreclosure sale or short sale, whereby the property was sold to a third party and the Lender agreed to accept less than the outstanding mortgage balance due?",
  ),
  yesOrNo("priorPropertyForeclosureCompletedIndicator", "Have you had property foreclosed upon in the last 7 years?"),
  yesOrNo("bankruptcyIndicator", "Have you declared bankruptcy within the past 7 years?"),
];

interface QuestionGroup {
  title: string;
  questions: readonly Question[];
  /** A question that no longer applies fades out. */
  fadesOut?: boolean;
}

/** The questions that every borrower answers on the loan application, in its own words. */
export const questionGroups = (isPurchase: boolean): readonly QuestionGroup[] => [
  {
    title: "About This Property & Your Money for This Loan",
    fadesOut: true,
    questions: [
      { kind: "word", field: "intentToOccupyType", label: "Will you occupy the property as your primary residence?" },
      {
        kind: "word",
        field: "homeownerPastThreeYearsType",
        label: "Have you had an ownership interest in another property in the last three years?",
        level: 1,
        appliesTo: willOccupy,
      },
      {
        kind: "choice",
        field: "priorPropertyUsageType",
        label: "What type of property did you own?",
        items: homeownerPropertyTypeItems,
        level: 2,
        appliesTo: hasPriorOwnership,
      },
      {
        kind: "choice",
        field: "priorPropertyTitleType",
        label: "How did you hold title to the property?",
        items: homeownerTitleItems,
        level: 2,
        appliesTo: hasPriorOwnership,
      },
      ...(isPurchase
        ? [
            yesOrNo(
              "specialBorrowerSellerRelationshipIndicator",
              "Do you have a family relationship or business affiliation with the seller of the property?",
            ),
          ]
        : []),
      yesOrNo(
        "undisclosedBorrowedFundsIndicator",
        "Are you borrowing any money for this real estate transaction (e.g., money for your closing costs or down payment) or obtaining any money from another party, such as the seller or realtor, that you have not disclosed on this loan application?",
      ),
      {
        kind: "amount",
        field: "undisclosedBorrowedFundsAmountCents",
        label: "What is the amount of this money?",
        level: 1,
        appliesTo: ({ undisclosedBorrowedFundsIndicator }) => undisclosedBorrowedFundsIndicator === true,
      },
      ...propertyQuestions,
    ],
  },
  {
    title: "About Your Finances",
    questions: [
      ...financeQuestions,
      {
        kind: "chapters",
        field: "bankruptcyChapters",
        label: "Identify the type(s) of bankruptcy.",
        level: 1,
        appliesTo: ({ bankruptcyIndicator }) => bankruptcyIndicator === true,
      },
    ],
  },
];
