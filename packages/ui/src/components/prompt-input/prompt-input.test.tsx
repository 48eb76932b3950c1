import { expect, it, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { TokenField } from "../token-field/token-field";
import { usePromptInputAttachments } from "./context";
import {
  PromptInput,
  type PromptInputProps,
  type PromptMessage,
  PromptInputSubmit,
  PromptInputTextarea,
} from "./prompt-input";

/** A request under way. */
function pending() {
  let resolve = () => {};
  let reject = () => {};
  const promise = new Promise<void>((done, failed) => {
    resolve = done;
    reject = () => failed(new Error("No connection"));
  });
  return { promise, resolve, reject };
}

const note = (name: string) => new File([name], name, { type: "text/plain" });

function Files() {
  const { files } = usePromptInputAttachments();
  return <output>{files.map(({ filename }) => filename).join(" ")}</output>;
}

async function open(onSubmit: PromptInputProps["onSubmit"]) {
  await render(
    <PromptInput onSubmit={onSubmit} multiple>
      <PromptInputTextarea aria-label="Message" />
      <Files />
      <PromptInputSubmit />
    </PromptInput>,
  );
  const box = page.getByRole("textbox", { name: "Message" });
  const field = box.element() as HTMLTextAreaElement;
  const give = (type: "drop" | "paste", ...files: File[]) => {
    const data = new DataTransfer();
    for (const file of files) data.items.add(file);
    const options = { bubbles: true, cancelable: true };
    field.dispatchEvent(
      type === "drop"
        ? new DragEvent("drop", { ...options, dataTransfer: data })
        : new ClipboardEvent("paste", { ...options, clipboardData: data }),
    );
  };
  const shown = () => page.getByRole("status").element().textContent;
  await userEvent.click(box);
  return { field, give, shown };
}

it("sends text and files once, and keeps what was added meanwhile", async () => {
  const sent: PromptMessage[] = [];
  const sending = pending();
  const { field, give, shown } = await open((message) => {
    sent.push(message);
    return sending.promise;
  });
  give("drop", note("a.txt"));
  await userEvent.upload(page.getByLabelText("Upload files"), note("b.txt"));
  await expect.poll(shown).toBe("a.txt b.txt");
  await userEvent.keyboard("Look at these{Enter}");
  await expect.poll(() => sent.length).toBe(1);
  give("paste", note("c.txt"));
  await userEvent.keyboard("And this{Enter}");
  sending.resolve();
  await expect.poll(shown).toBe("c.txt");
  expect([sent.length, field.value]).toEqual([1, "And this"]);
  const data = (text: string) => `data:text/plain;base64,${btoa(text)}`;
  expect(sent[0]).toEqual({
    text: "Look at these",
    files: ["a.txt", "b.txt"].map((name) => ({
      type: "file",
      filename: name,
      mediaType: "text/plain",
      url: data(name),
    })),
  });
  await userEvent.clear(field);
  await userEvent.keyboard("{Backspace}");
  await expect.poll(shown).toBe("");
});

it("gives text and files back when sending fails, unless something new was written", async () => {
  const outcomes = [pending(), pending()];
  const onSubmit = vi.fn(() => outcomes[onSubmit.mock.calls.length - 1]!.promise);
  const { field, give, shown } = await open(onSubmit);
  give("drop", note("a.txt"));
  await userEvent.keyboard("First{Enter}");
  await expect.poll(() => [onSubmit.mock.calls.length, field.value]).toEqual([1, ""]);
  outcomes[0]!.reject();
  await expect.poll(() => field.value).toBe("First");
  expect(shown()).toBe("a.txt");
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => onSubmit.mock.calls.length).toBe(2);
  await userEvent.keyboard("Second");
  outcomes[1]!.reject();
  await expect.poll(shown).toBe("a.txt");
  expect(field.value).toBe("Second");
});

it("offers skills and actions, draws skills as badges and takes them away whole", async () => {
  const onFiles = vi.fn();
  const sent: string[] = [];
  await render(
    <PromptInput onSubmit={({ text }) => sent.push(text)}>
      <TokenField
        aria-label="Message"
        actions={[{ id: "files", label: "Files and folders", onSelect: onFiles }]}
        skills={[{ name: "rate-watch" }, { name: "recap" }]}
      />
      <PromptInputSubmit />
    </PromptInput>,
  );
  const box = page.getByRole("textbox", { name: "Message" });
  const field = box.element() as HTMLTextAreaElement;
  const layer = () => document.querySelector("[data-slot=token-field-layer]")?.textContent;
  const options = () =>
    page
      .getByRole("option")
      .elements()
      .map(({ textContent }) => textContent);
  await userEvent.click(box);
  await userEvent.keyboard("Do /");
  await expect.poll(options).toEqual(["Rate Watch", "Recap"]);
  await userEvent.keyboard("r{ArrowDown}{Tab}");
  await expect.poll(() => field.value).toBe("Do /recap ");
  await expect.poll(layer).toContain("Recap");
  expect(document.activeElement).toBe(field);
  await userEvent.keyboard("{Backspace}");
  expect([field.value, layer()]).toEqual(["Do ", undefined]);
  await userEvent.keyboard("@fi{Enter}");
  expect([field.value, onFiles.mock.calls.length, sent]).toEqual(["Do ", 1, []]);
  await userEvent.keyboard("it /rate-watch{Enter}");
  await expect.poll(() => sent).toEqual(["Do it /rate-watch"]);
  expect([field.value, layer()]).toEqual(["", undefined]);
});
