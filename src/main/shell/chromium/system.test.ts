import { chmodSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { expect, test, vi } from "vitest";
import { keepAbove } from "./system";

test.runIf(process.platform === "linux")(
  "a ringing call comes above others once the desktop knows its name",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "velto-desktop-"));
    const tool = join(folder, "wmctrl");
    // The first list doesn't have the window's title yet.
    const script = `#!/bin/sh
cd "${folder}"
if [ "$1" != -l ]; then echo "$@" >> raised; exit; fi
echo "0x01  0 desk Velto"
if [ -f asked ]; then echo "0x02  0 desk Velto Call"; else echo "0x02  0 desk _crx_"; fi
touch asked
`;
    writeFileSync(tool, script);
    chmodSync(tool, 0o755);
    vi.stubEnv("PATH", `${folder}${delimiter}${process.env.PATH}`);
    expect(await keepAbove("Velto Call")).toBe(true);
    expect(readFileSync(join(folder, "raised"), "utf8")).toBe("-i -r 0x02 -b add,above,sticky\n");

    vi.stubEnv("PATH", join(folder, "nothing"));
    expect(await keepAbove("Velto Call")).toBe(false);
  },
);
