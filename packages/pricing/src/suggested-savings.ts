const SUGGESTED = "suggested-";

/** The account that is added to a loan whose borrowers lack funds, by hand or by the agent. */
export const suggestedSavings = (amountCents: number, id: string) => ({
  accountId: `${SUGGESTED}${id}`,
  amount: amountCents / 100,
  holderName: "Savings Account",
  isVerified: false,
  type: "SavingsAccount" as const,
});

/** The account's number at its bank; undefined for an account that was only suggested. */
export const accountNumberOf = ({ accountId }: { accountId?: string | undefined }): string | undefined =>
  accountId?.startsWith(SUGGESTED) ? undefined : accountId;
