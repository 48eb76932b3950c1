/** From the quickest to the most thorough. */
export const REASONING_LEVELS = ["minimal", "low", "medium", "high", "xhigh"] as const;

/** By provider, and by the provider's own names of its models. */
export type ProviderConfig = Record<string, { enabled: boolean; models: Record<string, boolean> }>;

/** Only what changes: two administrators may approve different models at once. */
export type ProviderChanges = Record<
  string,
  { enabled?: boolean | undefined; models?: Record<string, boolean> | undefined }
>;

interface Options {
  providerConfig: ProviderConfig;
}

/** Fields that aren't named stay as they are. */
export function changeAgentOptions<Stored extends Options>(
  stored: Stored,
  {
    providerConfig: changes = {},
    ...update
  }: Partial<Omit<Stored, "providerConfig">> & {
    providerConfig?: ProviderChanges | undefined;
  },
): Stored {
  const providerConfig = { ...stored.providerConfig };
  for (const [provider, { enabled, models }] of Object.entries(changes)) {
    const known = providerConfig[provider];
    providerConfig[provider] = {
      enabled: enabled ?? known?.enabled ?? false,
      models: { ...known?.models, ...models },
    };
  }
  return { ...stored, ...update, providerConfig };
}
