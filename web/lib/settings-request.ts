import { desktopFetch } from "./desktop-fetch";

/** Cached answers of the settings endpoint stand under keys that begin with it. */
export const settingsQueryKey = ["desktop-settings"] as const;

export async function settingsRequest(options?: RequestInit): Promise<unknown> {
  const response = await desktopFetch("/api/desktop/settings", options);
  if (!response.ok) throw new Error("Unable to load or save settings. Please try again.");
  return response.json();
}

type SettingsOperation = "ingestTestLead" | "encryptConnectionSecret" | "testEllieMae";

export const settingsAction = (operation: SettingsOperation, args: unknown[]): Promise<unknown> =>
  settingsRequest({ method: "POST", body: JSON.stringify({ args, operation }) });
