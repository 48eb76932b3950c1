import { hasOnlyKeys, isRecord, parseJson } from "./record";
import { ensure, isQueryText, splitPath, type ValidRequest } from "./request";

export const API_PARSE_LOAN_CONDITION = "/api/parse-loan-condition";
export const API_GENERATE_SEQUENCE_TEXT = "/api/generation/generate-sequence-text";
export const API_DESKTOP_SETTINGS = "/api/desktop/settings";
export const API_GENERATE_IMPORT_MAPPING = "/api/import/generate-mapping";
export const SETTINGS_OPERATIONS = ["ingestTestLead", "encryptConnectionSecret", "testEllieMae"];

const MAX_API_PATH = 24_576;
const MAX_API_BODY = 524_288;
const MAX_CONDITION_TEXT = 2000;

export function validateApiRequest(input: unknown, webOrigin: string): ValidRequest {
  ensure(isRecord(input) && hasOnlyKeys(input, ["path", "method", "body"]), "Invalid API request.");
  const { path, body } = input;
  ensure(typeof path === "string" && path.length >= 1 && path.length <= MAX_API_PATH, "Invalid API request path.");
  ensure(typeof input.method === "string", "Unsupported API request method.");
  const method = input.method.toUpperCase();
  const { pathname, query, hasQuery } = splitPath(path);
  ensure(isQueryText(query), "Invalid API request path.");

  if (pathname === API_PARSE_LOAN_CONDITION) {
    ensure(method === "GET", "Unsupported API request method.");
    ensure(body === undefined, "GET API requests cannot have a body.");
    const url = new URL(pathname, webOrigin);
    url.search = new URLSearchParams({ text: conditionText(query) }).toString();
    return { method, url, body: undefined };
  }
  if (pathname === API_DESKTOP_SETTINGS && method === "GET") {
    ensure(!hasQuery && body === undefined, "Invalid settings request.");
    return { method, url: new URL(pathname, webOrigin), body: undefined };
  }
  ensure(
    [API_GENERATE_SEQUENCE_TEXT, API_DESKTOP_SETTINGS, API_GENERATE_IMPORT_MAPPING].includes(pathname),
    "This API endpoint is not available.",
  );
  ensure(method === "POST", "Unsupported API request method.");
  ensure(!hasQuery, "Invalid API request query.");
  ensure(typeof body === "string" && body.length <= MAX_API_BODY, "Invalid API request body.");
  const content = parseJson(body);
  ensure(isRecord(content), "Invalid API request body.");
  if (pathname === API_DESKTOP_SETTINGS)
    ensure(
      hasOnlyKeys(content, ["operation", "args"]) &&
        SETTINGS_OPERATIONS.includes(content.operation as string) &&
        Array.isArray(content.args),
      "Invalid settings request.",
    );
  return { method, url: new URL(pathname, webOrigin), body };
}

function conditionText(query: string): string {
  const [first, ...others] = new URLSearchParams(query);
  ensure(
    first?.[0] === "text" && others.length === 0 && first[1].length >= 1 && first[1].length <= MAX_CONDITION_TEXT,
    "Invalid API request query.",
  );
  return first[1];
}
