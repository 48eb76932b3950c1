import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { useSpokenPage } from "./use-spoken-page";

/** Collects all that is announced from now on, because an announcement doesn't stay on the page. */
function listen(): () => string[] {
  const said: string[] = [];
  const observer = new MutationObserver((changes) => {
    for (const { target, addedNodes } of changes)
      if ((target as Element).ariaLive) said.push(...Array.from(addedNodes, ({ textContent }) => textContent!));
  });
  observer.observe(document.body, { childList: true, subtree: true });
  return () => said;
}

/** A page whose crumbs are the parts of its path. */
function Page({ path, heading }: { path: string; heading?: string }) {
  useSpokenPage(path);
  return (
    <main>
      <nav>
        {path.split("/").map((crumb) => (
          <li key={crumb}>
            <span aria-hidden="true">CO</span>
            {crumb}
          </li>
        ))}
      </nav>
      {heading && <h1>{heading}</h1>}
      <div contentEditable suppressContentEditableWarning>
        <h1>Ask for the appraisal</h1>
      </div>
    </main>
  );
}

test("a page that is still read is heard once it has a name", async () => {
  const said = listen();
  const { rerender } = await render(<Page path="Loans" />);
  await rerender(<Page path="" />);
  await new Promise((waited) => setTimeout(waited, 400));
  await rerender(<Page path="" heading="Tasks" />);
  await expect.poll(said).toEqual(["Tasks"]);
});

test("screen readers hear each page once, by its heading or its last crumb", async () => {
  const said = listen();
  const { rerender } = await render(<Page path="Loans" />);
  await rerender(<Page path="Loans/Camila" />);
  await expect.poll(said).toEqual(["Camila"]);
  await rerender(<Page path="Camila/assets" heading="Assets" />);
  await expect.poll(said).toEqual(["Camila", "Assets"]);
  await rerender(<Page path="Leo/assets" heading="Assets" />);
  await expect.poll(said).toEqual(["Camila", "Assets", "Leo, assets"]);
  await rerender(<Page path="Tasks" />);
  await expect.poll(said).toEqual(["Camila", "Assets", "Leo, assets", "Tasks"]);
});
