import { useState } from "react";
import { expect, it, vi } from "vitest";
import { render } from "vitest-browser-react";
import { Button } from "./button";
import { Play16 } from "./icons/16px/play";

it("keeps its words while loading and can't be pressed", async () => {
  const { getByRole, rerender } = await render(<Button loading>Save</Button>);
  const button = getByRole("button", { name: "Save", exact: true });
  const loader = () => button.element().querySelector("[data-slot=button-loading-indicator]");
  await expect.element(button).toBeDisabled();
  await expect.element(button).toHaveAttribute("aria-disabled", "true");
  expect(loader()).not.toBeNull();

  await rerender(<Button>Save</Button>);
  await expect.element(button).toBeEnabled();
  await expect.element(button).not.toHaveAttribute("aria-disabled");
  expect(loader()).toBeNull();
});

it.each(["loading", "disabled"])("has the focus again after it was %s, unless somebody has moved on", async (state) => {
  const buttons = (isOff: boolean) => (
    <>
      <Button {...{ [state]: isOff }}>Save</Button>
      <Button>Cancel</Button>
    </>
  );
  const { getByText, rerender } = await render(buttons(false));
  const save = getByText("Save").element() as HTMLElement;
  for (const movesOn of [false, true]) {
    save.focus();
    await rerender(buttons(true));
    await expect.poll(() => document.activeElement).toBe(document.body);
    const next = getByText("Cancel").element() as HTMLElement;
    if (movesOn) next.focus();
    await rerender(buttons(false));
    expect(document.activeElement).toBe(movesOn ? next : save);
  }
});

it("takes both clicks of a double click, though the first one switches it off", async () => {
  const open = vi.fn();
  function Row() {
    const [isSaving, setIsSaving] = useState(false);
    return (
      // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions
      <div onClick={open}>
        Camila Ortuzar
        <Button loading={isSaving} onClick={() => setIsSaving(true)}>
          Save
        </Button>
        <button type="button" onClick={() => setIsSaving(false)}>
          Saved
        </button>
      </div>
    );
  }
  const { getByText } = await render(<Row />);
  const save = getByText("Save", { exact: true });
  await save.dblClick();
  await expect.element(save).toBeDisabled();
  expect(open).toHaveBeenCalledOnce();
  expect(getSelection()?.toString()).toBe("");
  (getByText("Saved").element() as HTMLElement).click();
  await expect.element(save).toHaveFocus();
});

it("keeps the second half of a double click from what has come up in its place", async () => {
  const call = vi.fn();
  function Page() {
    const [isOpen, setIsOpen] = useState(false);
    if (isOpen) return <Button onClick={call}>Call</Button>;
    return (
      <div>
        <Button onClick={() => setIsOpen(true)}>Loan</Button>
      </div>
    );
  }
  const { getByRole } = await render(<Page />);
  await getByRole("button", { name: "Loan" }).dblClick();
  expect(call).not.toHaveBeenCalled();
  await getByRole("button", { name: "Call" }).click();
  expect(call).toHaveBeenCalledOnce();
});

it("submits a form only when asked to", async () => {
  const onSubmit = vi.fn((event: { preventDefault: () => void }) => event.preventDefault());
  const { getByText } = await render(
    <form onSubmit={onSubmit}>
      <Button>Preview</Button>
      <Button type="submit">Send</Button>
    </form>,
  );
  await getByText("Preview").click();
  expect(onSubmit).not.toHaveBeenCalled();
  await getByText("Send").click();
  expect(onSubmit).toHaveBeenCalledOnce();
});

it("leads nowhere while it is drawn as a link and loads", async () => {
  const follow = vi.fn();
  const link = (loading: boolean) => (
    <Button loading={loading} render={<a href="#elsewhere" aria-label="Open" onClick={follow} />} />
  );
  const { getByRole, rerender } = await render(link(true));
  const element = getByRole("link").element() as HTMLElement;
  expect(element).not.toHaveAttribute("type");
  element.click();
  expect(location.hash).toBe("");
  expect(follow).not.toHaveBeenCalled();

  await rerender(link(false));
  element.click();
  expect(follow).toHaveBeenCalledOnce();
  history.replaceState(null, "", location.pathname + location.search);
});

it("is called by its words, and by its glyph only without any", async () => {
  const { getByRole } = await render(
    <>
      <Button>
        <Play16 /> Start Dialer
      </Button>
      <Button>
        <Play16 />
      </Button>
    </>,
  );
  await expect.element(getByRole("button", { name: "Start Dialer", exact: true })).toBeVisible();
  await expect.element(getByRole("button", { name: "Play icon", exact: true })).toBeVisible();
});
