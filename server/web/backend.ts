/** Calls into the backend that no signed-in person may make. */
export type Backend = {
  query(path: string, args: object): Promise<unknown>;
  mutation(path: string, args: object): Promise<unknown>;
  action(path: string, args: object): Promise<unknown>;
};

/** The function itself failed: the same call would fail again. */
export class BackendRefusal extends Error {}

export function connectBackend(options: { url: string; adminKey: string }): Backend {
  const call = async (kind: "query" | "mutation" | "action", path: string, args: object, timeout: number) => {
    const response = await fetch(new URL(`/api/${kind}`, options.url), {
      method: "POST",
      headers: { "content-type": "application/json", authorization: `Convex ${options.adminKey}` },
      body: JSON.stringify({ path, format: "json", args: [args] }),
      signal: AbortSignal.timeout(timeout),
    });
    const answer = (await response.json().catch(() => ({}))) as {
      status?: string;
      value?: unknown;
      errorMessage?: string;
      errorData?: { code?: string };
    };
    if (answer.status === "success") return answer.value;
    const isLocked = response.status === 401 || response.status === 403;
    const reason = isLocked ? "The backend refuses VELTO_ADMIN_KEY." : `The backend answered ${response.status}.`;
    const { errorMessage = reason, errorData } = answer;
    // A full disk is no refusal: the same call may succeed later.
    const isRefused = answer.status === "error" && errorData?.code !== "unstored";
    throw isRefused ? new BackendRefusal(errorMessage) : new Error(errorMessage);
  };
  return {
    query: (path, args) => call("query", path, args, 5_000),
    mutation: (path, args) => call("mutation", path, args, 5_000),
    action: (path, args) => call("action", path, args, 600_000),
  };
}
