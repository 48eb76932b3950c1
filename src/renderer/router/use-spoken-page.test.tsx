import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { useSpokenPage } from "./use-spoken-page";

const said = () => [...document.querySelectorAll("body > [aria-live] > p")].map(({ textContent }) => textContent);

function Page({ path, heading }: { path: string; heading?: string }) {
  useSpokenPage(path);
  return (
    <main>
      <nav>
        <span aria-current="page">
          <span aria-hidden="true">CO</span>
          {path.slice(1)}
        </span>
      </nav>
      {heading && <h1>{heading}</h1>}
    </main>
  );
}

test("screen readers hear each page once, by its heading or its last crumb", async () => {
  const { rerender } = await render(<Page path="/Loans" />);
  await rerender(<Page path="/Camila" />);
  await expect.poll(said).toEqual(["Camila"]);
  await rerender(<Page path="/assets" heading="Assets" />);
  await expect.poll(said).toEqual(["Camila", "Assets"]);
  await rerender(<Page path="/Tasks" />);
  await expect.poll(said).toEqual(["Camila", "Assets", "Tasks"]);
});
