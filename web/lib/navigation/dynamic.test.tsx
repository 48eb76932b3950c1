import { Suspense, useState } from "react";
import { ErrorBoundary } from "react-error-boundary";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { dynamic } from "./dynamic";

test("code that can't be fetched shows a failure, and is fetched anew when opened again", async () => {
  const load = vi
    .fn<() => Promise<() => string>>()
    .mockRejectedValueOnce(new Error("gone"))
    .mockResolvedValue(() => "here");
  const Part = dynamic(load);
  function Opener() {
    const [visit, setVisit] = useState(0);
    return (
      <>
        <button type="button" onClick={() => setVisit(visit + 1)}>
          Open
        </button>
        <ErrorBoundary resetKeys={[visit]} fallbackRender={({ error }) => <p>{(error as Error).message}</p>}>
          <Suspense>
            <Part key={visit} />
          </Suspense>
        </ErrorBoundary>
      </>
    );
  }
  vi.spyOn(console, "error").mockImplementation(() => {});
  const page = await render(<Opener />);
  await expect.element(page.getByText("gone")).toBeVisible();
  expect(load).toHaveBeenCalledOnce();
  await page.getByRole("button", { name: "Open" }).click();
  await expect.element(page.getByText("here")).toBeVisible();
});

test("code that is needed soon comes before it is opened", async () => {
  const load = vi.fn(async () => () => "here");
  const Part = dynamic(load, { isSoon: true });
  await vi.waitFor(() => expect(load).toHaveBeenCalledOnce());
  const page = await render(<Part />);
  await expect.element(page.getByText("here")).toBeVisible();
  expect(load).toHaveBeenCalledOnce();
});
