import { afterAll, beforeAll, expect, test } from "vitest";
import { Program } from "./program";

const program = new Program();
beforeAll(() => program.start(), 120_000);
afterAll(() => program.remove(), 30_000);

test("a wrong password is refused, the right one opens the pipeline, and it stays open over a restart", async () => {
  const start = await program.window("sign-in.html");
  await start.getByRole("button", { name: "Sign In with Browser" }).click();
  const form = await program.window("/desktop/sign-in");
  await form.getByLabel("Email").fill(program.accounts[0]!.email);
  await form.getByLabel("Password").fill("not-the-password");
  await form.getByRole("button", { name: "Sign In" }).click();
  await form.getByRole("alert").waitFor();
  await form.close();

  const workspace = await program.signIn("admin");
  await workspace.getByText("Marcus Bellweather").first().waitFor();

  await program.stop();
  await program.start();
  const again = await program.window("index.html");
  await again.getByText("Marcus Bellweather").first().waitFor();
  expect(program.accounts).toHaveLength(4);
}, 120_000);
