import { expect, test } from "vitest";
import { isRendererUrl } from "./roles";

test("knows its own pages by origin or by file", () => {
  const served = { origin: "http://velto.localhost" };
  const files = { folder: "/opt/velto/pages" };
  const own: Parameters<typeof isRendererUrl>[] = [
    [served, "index", "http://velto.localhost/loans/a-1?x#y"],
    [served, "call", "http://velto.localhost/call.html?x"],
    [files, "index", "file:///opt/velto/pages/index.html#top"],
  ];
  const foreign: Parameters<typeof isRendererUrl>[] = [
    [served, "index", "http://velto.localhost/sign-in.html"],
    [served, "index", "https://velto.localhost/"],
    [served, "call", "http://velto.localhost/call.html/x"],
    [served, "index", "nowhere"],
    [files, "index", "file://server/opt/velto/pages/index.html"],
    [files, "index", "file:///opt/velto/index.html"],
    [files, "index", "file:///opt/velto/pages%2Findex.html"],
  ];
  expect(own.filter((entry) => !isRendererUrl(...entry))).toEqual([]);
  expect(foreign.filter((entry) => isRendererUrl(...entry))).toEqual([]);
});
