import type { Editor as Instance, JSONContent } from "@tiptap/core";
import { Editor } from "@velto/editor/components/editor";
import { PlainText } from "@velto/editor/plain-text";
import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { openRouter, WithRouter } from "@/testing/with-router";
import { Generation } from "./generation";
import { InsertGeneration } from "./insert-generation";
import { TemplatePopover } from "./template-popover";
import { TemplateTag } from "./template-tag";

const extensions = [PlainText, TemplateTag, Generation, TemplatePopover];
const passage = (id: string, fallback: string): JSONContent => ({ type: "generation", attrs: { id, fallback } });
const line = (...content: JSONContent[]): JSONContent => ({ type: "doc", content: [{ type: "paragraph", content }] });

async function open(content?: JSONContent) {
  const { router } = openRouter("/my-loans");
  await render(
    <WithRouter router={router}>
      <Editor aria-label="Text Message" extensions={extensions} {...(content && { content })}>
        <InsertGeneration />
      </Editor>
    </WithRouter>,
  );
  const box = page.getByRole("textbox", { name: "Text Message" });
  await expect.poll(() => box.element().classList.contains("ProseMirror")).toBe(true);
  return (box.element() as HTMLElement & { editor: Instance }).editor;
}

/** The passages in their order, as "fallback: id". */
const passages = (editor: Instance) => {
  const found: string[] = [];
  editor.state.doc.descendants(({ type, attrs }) => {
    if (type.name === "generation") found.push(`${attrs.fallback}: ${attrs.id}`);
  });
  return found;
};

it("names the borrower by keys alone, and puts a comma right behind the name", async () => {
  const editor = await open();
  await userEvent.click(page.getByRole("textbox", { name: "Text Message" }));
  await userEvent.keyboard("Hi @first");
  await expect.poll(() => document.querySelector("[data-highlighted=true]")?.textContent).toBe("First NameBorrower");
  await userEvent.keyboard("{Enter}, hello");
  expect(editor.getText()).toBe("Hi {{primaryBorrower.firstName}}, hello");
});

it("takes both words of a field's name, and leaves an at sign of the text alone", async () => {
  const editor = await open();
  await userEvent.click(page.getByRole("textbox", { name: "Text Message" }));
  await userEvent.keyboard("Your @loan amount");
  await expect.poll(() => document.querySelector("[data-highlighted=true]")?.textContent).toBe("AmountLoan");
  await userEvent.keyboard("{Enter}is set. Call me @ 5{Enter}");
  expect(editor.getText({ blockSeparator: "\n" })).toBe("Your {{activeLoanSetup.loanAmount}} is set. Call me @ 5\n");
});

it("gives a copied passage an id of its own, wherever it lands", async () => {
  const editor = await open(line(passage("a", "first"), passage("a", "twin"), passage("not valid", "odd")));
  const [first, ...others] = passages(editor);
  expect(first).toBe("first: a");
  for (const other of others) expect(other).toMatch(/: [\da-f-]{36}$/);
  editor.commands.insertContentAt(1, passage("a", "copy"));
  expect(passages(editor)[0]).toMatch(/^copy: [\da-f-]{36}$/);
  expect(passages(editor).slice(1)).toEqual([first, ...others]);
});

it("keeps a passage open while its text changes, and closes it when the passage goes", async () => {
  const editor = await open();
  await userEvent.click(page.getByRole("button", { name: "Insert Generation" }));
  const panel = page.getByRole("dialog", { name: "Generation" });
  const fallback = panel.getByRole("textbox", { name: "Generation Fallback" });
  await fallback.fill("Call me");
  await expect.poll(() => editor.state.doc.nodeAt(1)?.attrs.fallback as unknown).toBe("Call me");
  // What a colleague writes there shows once this member has left the field.
  await userEvent.click(panel.getByRole("textbox", { name: "Generation Prompt" }));
  editor.view.dispatch(editor.state.tr.setNodeAttribute(1, "fallback", "Call us"));
  await expect.element(fallback).toHaveValue("Call us");
  editor.commands.insertContentAt(1, "Hello ");
  await expect.element(panel).toBeVisible();
  editor.commands.clearContent();
  await expect.element(panel).not.toBeInTheDocument();
});

it("keeps what others write into the instructions of a passage while somebody types there", async () => {
  const editor = await open();
  await userEvent.click(page.getByRole("button", { name: "Insert Generation" }));
  const box = page.getByRole("textbox", { name: "Generation Prompt" });
  await userEvent.click(box);
  await userEvent.keyboard("Name the rates");
  const prompt = () => editor.state.doc.nodeAt(1)!.attrs["prompt"] as JSONContent;
  const theirs = JSON.parse(JSON.stringify(prompt()).replace("Name", "Kindly name")) as JSONContent;
  editor.view.dispatch(editor.state.tr.setNodeAttribute(1, "prompt", theirs));
  // Before the panel is rendered again.
  (box.element() as HTMLElement & { editor: Instance }).editor.commands.insertContentAt(15, " of today");
  expect(JSON.stringify(prompt())).toContain("Kindly name the rates of today");
  await expect.element(box).toHaveTextContent("Kindly name the rates of today");
});
