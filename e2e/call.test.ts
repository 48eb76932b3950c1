import { afterAll, beforeAll, expect, test } from "vitest";
import { Program } from "./program";

const program = new Program();

beforeAll(() => program.start());
afterAll(() => program.remove());

test("a borrower is called from their loan; the floating window ends the call, and the loan remembers it", async () => {
  const workspace = await program.signIn("admin");
  await workspace.getByRole("link", { name: "Camila Ortuzar" }).first().click();
  await workspace.getByRole("button", { name: "Call primary borrower" }).click();
  await workspace.getByRole("button", { name: "Call controls for Camila Ortuzar — Connected" }).waitFor();

  const call = await program.window("call.html");
  await call.getByText("Camila Ortuzar").waitFor();
  await call.getByRole("button", { name: "Hang Up" }).click({ noWaitAfter: true });
  await workspace.getByRole("button", { name: "Call primary borrower" }).waitFor();
  await workspace.getByText("called Camila Ortuzar · now").waitFor();
  expect(await workspace.getByRole("button", { name: /^Call controls/ }).count()).toBe(0);
});
