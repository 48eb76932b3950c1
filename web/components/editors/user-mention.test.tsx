/*
 * Drives a real browser to check how mentions of members behave in the notes editor. Three members
 * are put in place of the server's answer, the editor is rendered and focused, and its instance is
 * handed to the test. Keys then go to the page, while the text, HTML and JSON are read from the
 * instance. The last test needs no editor and renders badges alone.
 */
import type { Editor as Instance } from "@tiptap/core";
import { api } from "@velto/backend/convex/_generated/api";
import { Editor } from "@velto/editor/components/editor";
import { getEditorKit } from "@velto/editor/editor-kit";
import { expect, it, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { answer } from "@/testing/answer";
import { openRouter, WithRouter } from "@/testing/with-router";
import { UserMention } from "./user-mention";
import { UserMentionBadge } from "./user-mention-badge";

const extensions = [...getEditorKit({ enableEmoticons: true }), UserMention];

const MEMBERS = ["Avery Lindqvist", "Noor Castellan", "Theo Marchetti"].map((name) => {
  const [firstName, lastName] = name.split(" ");
  return { _id: name.toLowerCase(), user: { firstName, lastName } };
});

async function open() {
  answer(api.organizationMemberships.list, {}, MEMBERS);
  const { router } = openRouter("/my-loans");
  await render(
    <WithRouter router={router}>
      <Editor aria-label="Notes" extensions={extensions} />
    </WithRouter>,
  );
  const box = page.getByRole("textbox", { name: "Notes" });
  // The class marks the element as ProseMirror's editable one. Only then can it take the click and
  // carry the Tiptap instance that is read from it below.
  await expect.poll(() => box.element().classList.contains("ProseMirror")).toBe(true);
  await userEvent.click(box);
  return (box.element() as HTMLElement & { editor: Instance }).editor;
}

/**
 * Gives undefined when no entry is highlighted, which the second test takes as the sign of a
 * closed list.
 */
const highlighted = () => document.querySelector("[data-highlighted=true]")?.textContent;

it("mentions a member by keys alone, and one Backspace takes the whole mention away", async () => {
  const editor = await open();
  await userEvent.keyboard("Ask @");
  await expect.poll(highlighted).toBe("Avery Lindqvist");
  // Up from the first entry wraps round to the last; the two Downs after it go over the end to
  // Avery and on to Noor.
  await userEvent.keyboard("{ArrowUp}");
  await expect.poll(highlighted).toBe("Theo Marchetti");
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  await expect.poll(highlighted).toBe("Noor Castellan");
  await userEvent.keyboard("{Enter}");
  expect(editor.getText()).toBe("Ask @Noor Castellan ");
  await expect.element(page.getByText("Noor Castellan")).toHaveAttribute("data-mention");
  // Choosing a member also wrote a space. The first Backspace takes that space, the second the
  // mention together with its @.
  await userEvent.keyboard("{Backspace}{Backspace}");
  expect(editor.getText()).toBe("Ask ");
  await userEvent.keyboard("@the");
  await expect.poll(highlighted).toBe("Theo Marchetti");
});

it("leaves the keys to the text when the list is closed, and a copied mention stays one", async () => {
  const editor = await open();
  await userEvent.keyboard("@");
  await expect.poll(highlighted).toBe("Avery Lindqvist");
  await userEvent.keyboard("{Escape}");
  await expect.poll(highlighted).toBe(undefined);
  // With the list closed, Enter splits the paragraph, so the x lands in a second one.
  await userEvent.keyboard("{Enter}x");
  expect(editor.getText({ blockSeparator: "\n" })).toBe("@\nx");

  // No member has the id 3, so the round trip through HTML can't lean on the loaded list.
  editor.commands.setContent({
    type: "doc",
    content: [{ type: "paragraph", content: [{ type: "mention", attrs: { id: "3", label: "Theo Marchetti" } }] }],
  });
  const written = editor.getHTML();
  expect(written).toContain('href="/members/3"');
  editor.commands.setContent(written);
  expect(editor.getJSON().content[0]?.content).toMatchObject([{ type: "mention", attrs: { id: "3" } }]);
});

it("fetches no picture that a text names", async () => {
  const fetched = vi.spyOn(HTMLImageElement.prototype, "src", "set");
  const whole = "data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==";
  const named = [`${location.origin}/thief`, whole];
  await render(named.map((imageUrl) => <UserMentionBadge key={imageUrl} attrs={{ id: "3", imageUrl }} />));
  // A set, because the same picture may be assigned more than once.
  await expect.poll(() => new Set(fetched.mock.calls.flat())).toEqual(new Set([whole]));
  fetched.mockRestore();
});
