import { APICallError } from "@ai-sdk/provider";
import { expect, test } from "vitest";
import { refusalIn } from "./refusal";

test.each<[Record<string, string>, string, number]>([
  [{ "retry-after-ms": "1500", "retry-after": "2" }, "", 1500],
  [{ "retry-after": "20" }, "", 20_000],
  [{ "retry-after": "Fri, 01 Jan 2027 09:00:30 GMT", date: "Fri, 01 Jan 2027 09:00:00 GMT" }, "", 30_000],
  [{}, '{"error":{"details":[{"retryDelay":"34s"}]}}', 34_000],
  [{ "retry-after": "soon" }, "", 0],
])("a busy server is left alone for as long as it says: %o %s", (responseHeaders, responseBody, wait) => {
  const error = new APICallError({
    message: "Busy",
    url: "",
    requestBodyValues: {},
    statusCode: 429,
    responseHeaders,
    responseBody,
  });
  expect(refusalIn(error)).toMatchObject({ kind: "busy", wait });
});
