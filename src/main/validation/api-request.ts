import { webEndpoints, type WebEndpoint } from "@velto/definitions/web-endpoints";
import { hasOnlyKeys, isRecord, parseJson } from "./record";
import { ensure, isQueryText, splitPath, type ValidRequest } from "./request";

const MAX_API_PATH = 24_576;
const MAX_API_BODY = 524_288;

const endpoints: WebEndpoint[] = Object.values(webEndpoints);

/** Allows only the requests in the table of endpoints, with only the parameters that the endpoint knows. */
export function validateApiRequest(input: unknown, webOrigin: string): ValidRequest {
  ensure(isRecord(input) && hasOnlyKeys(input, ["path", "method", "body"]), "Invalid API request.");
  const { path, body } = input;
  ensure(typeof path === "string" && path.length >= 1 && path.length <= MAX_API_PATH, "Invalid API request path.");
  ensure(typeof input.method === "string", "Unsupported API request method.");
  const method = input.method.toUpperCase();
  const { pathname, query, hasQuery } = splitPath(path);
  ensure(isQueryText(query), "Invalid API request path.");

  const here = endpoints.filter((each) => each.path === pathname && !each.isHidden);
  ensure(here.length > 0, "This API endpoint is not available.");
  const endpoint = here.find((each) => each.method === method);
  ensure(endpoint, "Unsupported API request method.");
  const url = new URL(pathname, webOrigin);
  if (method === "GET") {
    ensure(body === undefined, endpoint.refusal ?? "GET API requests cannot have a body.");
    if (endpoint.query) url.search = readQuery(endpoint.query, query);
    else ensure(!hasQuery, endpoint.refusal ?? "Invalid API request query.");
    return { method, url, body };
  }
  ensure(!hasQuery, "Invalid API request query.");
  ensure(typeof body === "string" && body.length <= MAX_API_BODY, "Invalid API request body.");
  const content = parseJson(body);
  ensure(isRecord(content), "Invalid API request body.");
  if (endpoint.refusal) ensure(endpoint.body?.safeParse(content).success, endpoint.refusal);
  return { method, url, body };
}

/** Builds the query anew from the known parameters, each of them once. */
function readQuery(schema: NonNullable<WebEndpoint["query"]>, query: string): string {
  const given = [...new URLSearchParams(query)];
  const words = Object.fromEntries(given);
  ensure(given.length === Object.keys(words).length && schema.safeParse(words).success, "Invalid API request query.");
  return new URLSearchParams(words).toString();
}
