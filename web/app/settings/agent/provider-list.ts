import type { ProviderConfig } from "@velto/ai/agent-options";
import { providerName } from "./provider-names";

export interface Provider {
  id: string;
  name: string;
  enabled: boolean;
  models: [name: string, isApproved: boolean][];
}

/**
 * Providers by name. A search finds them by their own id and by their models' ids, and shows all models of a provider
 * that it finds.
 */
export function listProviders(config: ProviderConfig, search: string): Provider[] {
  const wanted = search.trim().toLowerCase();
  const isWanted = (id: string) => id.toLowerCase().includes(wanted);
  return Object.entries(config)
    .filter(([id, { models }]) => isWanted(id) || Object.keys(models).some(isWanted))
    .map(([id, { enabled, models }]) => ({ id, name: providerName(id), enabled, models: Object.entries(models) }))
    .toSorted((a, b) => a.name.localeCompare(b.name));
}
