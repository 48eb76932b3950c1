/** The account that is added to a loan whose borrowers lack funds, by hand or by the agent. */
export const suggestedSavings = (amountCents: number, id: string) => ({
  accountId: `suggested-${id}`,
  amount: amountCents / 100,
  holderName: "Savings Account",
  isVerified: false,
  type: "SavingsAccount" as const,
});
