import { expect, test } from "vitest";
import { isRendererUrl } from "./roles";

test("knows its own pages by their origin", () => {
  const served = { origin: "http://velto.localhost" };
  const packed = { origin: "velto-app://pages" };
  const own: Parameters<typeof isRendererUrl>[] = [
    [served, "index", "http://velto.localhost/loans/a-1?x#y"],
    [served, "call", "http://velto.localhost/call.html?x"],
    [packed, "index", "velto-app://pages/index.html#top"],
  ];
  const foreign: Parameters<typeof isRendererUrl>[] = [
    [served, "index", "http://velto.localhost/sign-in.html"],
    [served, "index", "https://velto.localhost/"],
    [served, "index", "http://velto.localhost:81/"],
    [served, "call", "http://velto.localhost/call.html/x"],
    [served, "index", "blob:http://velto.localhost/1"],
    [served, "index", "nowhere"],
    [packed, "index", "velto-app://other/index.html"],
    [packed, "index", "file:///pages/index.html"],
  ];
  expect(own.filter((entry) => !isRendererUrl(...entry))).toEqual([]);
  expect(foreign.filter((entry) => isRendererUrl(...entry))).toEqual([]);
});
