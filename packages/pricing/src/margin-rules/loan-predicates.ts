import { defineCatalog } from "@velto/predicates/catalog";
import { type FieldMetadata, optional } from "@velto/predicates/fields";
import { type ColumnValidator, fromConvex } from "@velto/predicates/from-convex";
import { Borrowers } from "@velto/loan/older/borrowers";
import { LoanSetups } from "@velto/loan/older/loan-setups";
import { Properties } from "@velto/loan/older/properties";

const loanSetup = LoanSetups.withoutSystemFields;
const property = Properties.withoutSystemFields;
const borrower = Borrowers.withoutSystemFields;

/** Missing too when the loan has no chosen setup or no subject property. */
const loanField = (column: ColumnValidator, metadata: FieldMetadata) => optional(fromConvex(column, metadata));

/** The facts about a loan that margin rules and origination fees may depend on. */
export const loanPredicates = defineCatalog({
  fields: {
    "loan.amount": loanField(loanSetup.loanAmount, {
      label: "Loan Amount",
      description: "Loan amount of the explicitly selected loan setup, in dollars.",
      unit: "dollars",
    }),
    "loan.mortgageType": loanField(loanSetup.programProvider, {
      label: "Mortgage Type",
      description: "Program provider of the explicitly selected loan setup.",
    }),
    "loan.occupancy": loanField(loanSetup.occupancy, { label: "Occupancy" }),
    "loan.purpose": loanField(loanSetup.refiOrPurchase, { label: "Loan Purpose" }),
    "loan.qualifyingCreditScore": loanField(loanSetup.qualifyingFicoScore, {
      label: "Qualifying Credit Score",
      unit: "score",
    }),
    "property.estimatedValue": loanField(property.estimatedValue, {
      label: "Estimated Property Value",
      unit: "dollars",
    }),
    "property.state": loanField(property.state, { label: "Subject Property State" }),
  },
  relations: {
    borrowers: {
      fields: {
        creditScore: fromConvex(borrower.creditScore, { label: "Credit Score", unit: "score" }),
        isFirstTimeHomeBuyer: fromConvex(borrower.isFirstTimeHomeBuyer, { label: "First-Time Home Buyer" }),
      },
    },
  },
});
