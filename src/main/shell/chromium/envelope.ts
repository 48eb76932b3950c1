import { isRecord, parseJson } from "../../validation/record";
import type { ChatRequest, Upward } from "./host";

const isText = (value: unknown): value is string => typeof value === "string";
const isNumber = (value: unknown): value is number => Number.isSafeInteger(value);

/**
 * Reads a message of the bridge script. Any other text comes from a page that uses the line directly, and isn't
 * answered.
 */
export function readEnvelope(text: string): Upward | undefined {
  const value = parseJson(text);
  return isRecord(value) && isUpward(value) ? value : undefined;
}

function isUpward(value: Record<string, unknown>): value is Record<string, unknown> & Upward {
  const kind = value.type as Upward["type"];
  switch (kind) {
    case "invoke":
      return isNumber(value.id) && isText(value.channel);
    case "send":
      return isText(value.channel);
    case "fetch":
      return isNumber(value.id) && isChatRequest(value.request);
    case "pull":
      return isNumber(value.id) && isNumber(value.stream);
    case "cancel":
      return isNumber(value.stream);
    case "focus":
    case "unsaved":
      return true;
    case "link":
      return isText(value.url);
    case "failed":
      return isText(value.key) && isText(value.message);
    default:
      kind satisfies never;
      return false;
  }
}

function isChatRequest(value: unknown): value is ChatRequest {
  if (!isRecord(value)) return false;
  const { url, method, headers, body } = value;
  return (
    isText(url) &&
    isText(method) &&
    (body === undefined || isText(body)) &&
    Array.isArray(headers) &&
    headers.every((header) => Array.isArray(header) && header.length === 2 && header.every(isText))
  );
}
