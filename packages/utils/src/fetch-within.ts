/** Not every runtime can break a request off. There the caller goes on without its answer. */
export function makeStop(): { signal: AbortSignal | undefined; stop: () => void } {
  const controller: Partial<AbortController> = new AbortController();
  return { signal: controller.signal, stop: () => controller.abort?.() };
}

/**
 * For every call to an outside service: fails unless the whole answer is there in time. `AbortSignal.timeout` is
 * missing where functions run on a hosted deployment.
 */
export async function fetchWithin(
  milliseconds: number,
  address: string | URL,
  init: RequestInit = {},
): Promise<Response> {
  const { signal, stop } = makeStop();
  const read = async () => {
    const response = await fetch(address, { ...init, ...(signal && { signal }) });
    const body = await response.blob();
    const { status, statusText, headers } = response;
    return new Response(body.size > 0 ? body : null, { status, statusText, headers });
  };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, refuse) => {
    timer = setTimeout(() => {
      refuse(new Error("The answer took too long."));
      stop();
    }, milliseconds);
  });
  try {
    return await Promise.race([read(), late]);
  } finally {
    clearTimeout(timer);
  }
}
