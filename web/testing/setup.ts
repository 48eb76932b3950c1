import { beforeEach } from "vitest";
import { cleanup } from "vitest-browser-react";
import "./desktop-bridge";

// Files share one page: each test begins with an empty one. The library itself asks for that in its first file only.
beforeEach(async () => {
  await cleanup();
  document.documentElement.removeAttribute("class");
  window.scrollTo(0, 0);
});
