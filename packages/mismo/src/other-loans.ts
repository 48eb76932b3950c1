import { type Deal, dealParties, partyRoles } from "./deal";
import { asXmlRecord, whenPresent, xmlBoolean, xmlExtension, xmlItems, xmlNumber, xmlPath, xmlString } from "./values";
import type { XmlRecord } from "./xml";

/** Second mortgages and whatever else the deal brings along beside its own loan. */
export function readRelatedLoans(deal: Deal, loans: XmlRecord[]) {
  return loans.map((loan, position) => {
    const terms = asXmlRecord(loan.TERMS_OF_LOAN);
    const detail = asXmlRecord(loan.LOAN_DETAIL);
    const payment = xmlPath(loan, "PAYMENT", "PAYMENT_RULE");
    const label = xmlString(loan.label);
    return {
      sourcePath: deal.pathOf(loan),
      mismoKey: label ?? `item_${position}`,
      lenderName: creditorName(deal, label),
      lienPriorityType: xmlString(terms.LienPriorityType),
      noteAmount: xmlNumber(terms.NoteAmount),
      heloc: xmlBoolean(detail.HELOCIndicator),
      affordable: xmlBoolean(detail.LoanAffordableIndicator),
      helocBalanceAmount: xmlNumber(xmlPath(loan, "HELOC", "HELOC_OCCURRENCES", "HELOC_OCCURRENCE").HELOCBalanceAmount),
      helocMaximumBalanceAmount: xmlNumber(xmlPath(loan, "HELOC", "HELOC_RULE").HELOCMaximumBalanceAmount),
      initialPrincipalAndInterestPaymentAmount: xmlNumber(payment.InitialPrincipalAndInterestPaymentAmount),
      paymentDeferredFirstFiveYears: xmlBoolean(
        xmlExtension(payment, "PAYMENT_RULE_EXTENSION").PaymentDeferredFirstFiveYearsIndicator,
      ),
      originationFunds: whenPresent(loan.ORIGINATION_FUNDS, (funds) =>
        xmlItems(funds, "ORIGINATION_FUND").map((fund) => ({
          sourceType: xmlString(fund.FundsSourceType),
          sourceTypeOtherDescription: xmlString(fund.FundsSourceTypeOtherDescription),
        })),
      ),
    };
  });
}

function creditorName({ element, linked }: Deal, label: string | undefined): string | undefined {
  const [creditor] = linked("LOAN_IsAssociatedWith_ROLE", label);
  if (creditor === undefined) return undefined;
  const party = dealParties(element).find((candidate) =>
    partyRoles(candidate).some(
      (role) =>
        xmlString(role.label) === creditor && xmlString(xmlPath(role, "ROLE_DETAIL").PartyRoleType) === "NotePayTo",
    ),
  );
  return xmlString(xmlPath(party, "LEGAL_ENTITY", "LEGAL_ENTITY_DETAIL").FullName);
}

export function readAdjustmentItems(deal: Deal, loan: XmlRecord) {
  const items = xmlPath(loan, "CLOSING_INFORMATION", "CLOSING_ADJUSTMENT_ITEMS");
  return xmlItems(items, "CLOSING_ADJUSTMENT_ITEM").map((item) => {
    const detail = asXmlRecord(item.CLOSING_ADJUSTMENT_ITEM_DETAIL);
    return {
      sourcePath: deal.pathOf(item),
      amount: xmlNumber(detail.ClosingAdjustmentItemAmount),
      type: xmlString(detail.ClosingAdjustmentItemType),
      description: xmlString(detail.ClosingAdjustmentItemTypeOtherDescription),
    };
  });
}

export function readPurchaseCredits(deal: Deal, loan: XmlRecord) {
  return xmlItems(loan.PURCHASE_CREDITS, "PURCHASE_CREDIT").map((credit) => ({
    sourcePath: deal.pathOf(credit),
    amount: xmlNumber(credit.PurchaseCreditAmount),
    type: xmlString(credit.PurchaseCreditType),
    description: xmlString(credit.PurchaseCreditTypeOtherDescription),
    sourceType: xmlString(credit.PurchaseCreditSourceType),
    sourceTypeOtherDescription: xmlString(credit.PurchaseCreditSourceTypeOtherDescription),
  }));
}
