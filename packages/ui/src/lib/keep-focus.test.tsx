import { useState } from "react";
import { afterEach, expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { DialogParts, DialogPopup } from "../components/card-dialog";
import { MenuItem, MenuPopup, MenuPortal, MenuPositioner, MenuRoot, MenuTrigger } from "../components/menu";
import "./keep-focus";

const row = (name: string) => `<li id="${name}"><a href="#${name}">${name}</a><button>Remove ${name}</button></li>`;

const fixture = document.createElement("div");

async function show(html: string, press: string, change: () => void): Promise<void> {
  fixture.innerHTML = html;
  document.body.append(fixture);
  const control = page.getByText(press, { exact: true }).element() as HTMLElement;
  control.addEventListener("click", change, { once: true });
  control.focus();
  await userEvent.keyboard("{Enter}");
}

afterEach(() => fixture.remove());

const byId = (id: string) => document.getElementById(id)!;
const LIST = `<section><ul>${row("One")}${row("Two")}${row("Three")}</ul><button>Add</button></section>`;

test.each<[string, string, string, () => void, string]>([
  ["the same control of the next row", LIST, "Remove Two", () => byId("Two").remove(), "Remove Three"],
  ["while its own one fades", LIST, "Remove One", () => byId("One").setAttribute("inert", ""), "Remove Two"],
  ["of the row before, after the last one", LIST, "Remove Three", () => byId("Three").remove(), "Remove Two"],
  [
    "what follows the list, once it is empty",
    `<section><ul>${row("One")}</ul><button>Add</button></section>`,
    "Remove One",
    () => byId("One").remove(),
    "Add",
  ],
  [
    "what has taken its place",
    `<p><button>Other</button><span id="old"><button>Connect</button></span><button>Help</button></p>`,
    "Connect",
    () => (byId("old").outerHTML = "<span><button>Disconnect</button></span>"),
    "Disconnect",
  ],
  [
    "past what can't be used, and past texts",
    `<p><button id="gone">Clear</button><button disabled>Off</button><button hidden>Hidden</button><input><button>Next</button></p>`,
    "Clear",
    () => byId("gone").remove(),
    "Next",
  ],
  [
    "the area around it, where no control is left beside it",
    `<div><button>Elsewhere</button></div><div tabindex="-1" id="area"><p><button id="gone">Close</button></p><input aria-label="Name"></div>`,
    "Close",
    () => byId("gone").remove(),
    "area",
  ],
  [
    "its neighbour, when it stays switched off",
    `<p><button id="up">Move Up</button><button>Move Down</button></p>`,
    "Move Up",
    () => byId("up").setAttribute("disabled", ""),
    "Move Down",
  ],
])("goes on at %s", async (_name, html, press, change, heir) => {
  await show(html, press, change);
  await expect.poll(() => document.activeElement?.id || document.activeElement?.textContent).toBe(heir);
});

test("whoever writes in a row that goes neither writes in the next one nor presses its buttons", async () => {
  const amount = (name: string) =>
    `<li id="${name}"><input aria-label="${name}" value="1"><button>Remove</button></li>`;
  await show(`<ul>${amount("One")}${amount("Two")}</ul><button>Start</button>`, "Start", () => {});
  const pressed: Event[] = [];
  fixture.addEventListener("click", (event) => pressed.push(event));
  byId("One").querySelector("input")!.focus();
  await userEvent.keyboard("2");
  byId("One").remove();
  await new Promise((later) => setTimeout(later, 700));
  await userEvent.keyboard("3 4");
  expect(byId("Two").querySelector("input")!.value).toBe("1");
  expect(pressed).toEqual([]);
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByLabelText("Two")).toHaveFocus();
});

test("a key that is held down removes one row", async () => {
  await show(LIST, "Remove One", () => {});
  for (const button of fixture.querySelectorAll("li button"))
    button.addEventListener("click", () => button.parentElement!.remove());
  await userEvent.keyboard("{Enter>40/}");
  await expect.element(page.getByText("Remove Two")).toHaveFocus();
  expect(fixture.querySelectorAll("li")).toHaveLength(2);
});

test("a second press is meant for what has gone", async () => {
  const second = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true });
  const press = ({ target }: Event) =>
    (target as Element).textContent === "Remove Three" && target!.dispatchEvent(second);
  fixture.addEventListener("focusin", press);
  await show(LIST, "Remove Two", () => byId("Two").remove());
  await expect.element(page.getByText("Remove Three")).toHaveFocus();
  fixture.removeEventListener("focusin", press);
  expect(second.defaultPrevented).toBe(true);
});

test("a control that works again has the focus back, unless somebody has gone on", async () => {
  const html = `<p><button id="save">Save</button><button>Cancel</button></p>`;
  const lock = () => byId("save").setAttribute("disabled", "");
  const unlock = () => byId("save").removeAttribute("disabled");
  const cancel = page.getByText("Cancel");
  for (const goesOn of [false, true]) {
    await show(html, "Save", lock);
    await expect.element(cancel).toHaveFocus();
    if (goesOn) await userEvent.keyboard("{Shift}");
    unlock();
    await expect.element(goesOn ? cancel : page.getByText("Save")).toHaveFocus();
  }
});

function Row({ name, onRemove }: { name: string; onRemove: () => void }) {
  const [isAsking, setIsAsking] = useState(false);
  return (
    <li>
      <MenuRoot>
        <MenuTrigger>Menu of {name}</MenuTrigger>
        <MenuPortal>
          <MenuPositioner>
            <MenuPopup>
              <MenuItem onClick={onRemove}>Remove</MenuItem>
            </MenuPopup>
          </MenuPositioner>
        </MenuPortal>
      </MenuRoot>
      <DialogParts.Root open={isAsking} onOpenChange={setIsAsking}>
        <DialogParts.Trigger>Ask about {name}</DialogParts.Trigger>
        <DialogParts.Portal>
          <DialogPopup aria-label="Sure?">
            <button type="button" onClick={onRemove}>
              Yes
            </button>
          </DialogPopup>
        </DialogParts.Portal>
      </DialogParts.Root>
    </li>
  );
}

function Rows() {
  const [names, setNames] = useState(["One", "Two", "Three"]);
  return (
    <ul>
      {names.map((name) => (
        <Row key={name} name={name} onRemove={() => setNames(names.filter((other) => other !== name))} />
      ))}
    </ul>
  );
}

test("what a row has opened can take it away, and the next row goes on", async () => {
  await render(<Rows />);
  (page.getByText("Menu of One").element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("menuitem")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Menu of Two")).toHaveFocus();

  (page.getByText("Ask about Two").element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Yes")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Ask about Three")).toHaveFocus();
});

test("whoever has been at a notice beside a dialog goes on where the dialog was opened", async () => {
  await show(`<button>Open</button>`, "Open", () => {});
  const layers = ["Dialog", "Notice"].map((name) => {
    const layer = Object.assign(document.createElement("div"), { innerHTML: `<button>${name}</button>` });
    layer.setAttribute("data-base-ui-portal", "");
    document.body.append(layer);
    return layer;
  });
  for (const name of ["Dialog", "Notice", "Dialog"]) (page.getByText(name).element() as HTMLElement).focus();
  for (const layer of layers.toReversed()) layer.remove();
  await expect.element(page.getByText("Open")).toHaveFocus();
});
