import { getTemplateTagField, toTemplateTagAttrs } from "@velto/definitions/template-tags";
import { expect, test } from "vitest";
import { messageHtml } from "./message-html";
import { fillMessage, findGenerations, type MessageNode, messageText, parseMessage } from "./message";

const loan = { "primaryBorrower.firstName": "Camila", "activeLoanSetup.loanAmount": 425_000 };
const text = (words: string): MessageNode => ({ type: "text", text: words });
const tag = (id: string, fallback = ""): MessageNode => ({
  type: "templateTag",
  attrs: { ...toTemplateTagAttrs(getTemplateTagField(id)!), fallback },
});
const passage = (id: string, prompt = "", fallback = ""): MessageNode => ({
  type: "generation",
  attrs: { id, prompt: doc([text(prompt)]), fallback },
});
const doc = (...paragraphs: MessageNode[][]): MessageNode => ({
  type: "doc",
  content: paragraphs.map((content) => ({ type: "paragraph", content })),
});
const write = (content: MessageNode, texts: Record<string, string> = {}) =>
  messageText(fillMessage(content, { loan, texts: new Map(Object.entries(texts)) }), "sms");

test.each<[string, MessageNode]>([
  [
    "Hi Camila, $425,000 it is",
    doc([text("Hi "), tag("primaryBorrower.firstName"), text(", "), tag("activeLoanSetup.loanAmount"), text(" it is")]),
  ],
  ["Hi there", doc([text("Hi "), tag("primaryBorrower.lastName", "there")])],
  ["One\nTwo", doc([text("One")], [text("Two")])],
  ["Fresh and spare", doc([passage("a", "Write"), text(" and "), passage("b", "Write", "spare")])],
  ["plain words", parseMessage("plain words")],
])("writes %j", (expected, content) => {
  expect(write(content, { a: "Fresh" })).toBe(expected);
});

test.each<[RegExp, MessageNode]>([
  [/no value for “Borrower Last Name”/, doc([text("Hi "), tag("primaryBorrower.lastName")])],
  [/couldn't be written/, doc([passage("a", "Write")])],
  [/isn't filled in/, doc([text("Hi {{primaryBorrower.firstName}}")])],
  [/no text/, doc([], [text(" ")])],
])("sends nothing with a gap in it: %s", (sentence, content) => {
  expect(() => write(content)).toThrow(sentence);
});

test("keeps the order and the links of a formatted letter", () => {
  const link = { ...text("the form"), marks: [{ type: "link", attrs: { href: "https://example.com/form" } }] };
  const item = (words: string) => ({ type: "listItem", content: [{ type: "paragraph", content: [text(words)] }] });
  const letter = {
    type: "doc",
    content: [
      { type: "paragraph", content: [text("Please bring")] },
      { type: "orderedList", content: [item("a passport"), item("a paystub")] },
      { type: "paragraph", content: [text("or fill in "), link] },
    ],
  };
  expect(messageText(letter, "email")).toBe(
    "Please bring\n\n1. a passport\n2. a paystub\n\nor fill in the form (https://example.com/form)",
  );
  expect(messageHtml(letter)).toBe(
    "<p>Please bring</p><ol><li><p>a passport</p></li><li><p>a paystub</p></li></ol>" +
      '<p>or fill in <a href="https://example.com/form">the form</a></p>',
  );
});

test("asks for each passage with the words around it, and for none without instructions", () => {
  const content = doc([text("Hi "), passage("a", "First"), passage("a", "Second"), passage("c")], [text("Bye")]);
  const { generations, content: prepared } = findGenerations(content, { channel: "sms", subject: "No", loan });
  expect(generations).toEqual([
    {
      id: "a",
      input: {
        channel: "sms",
        loanContext: loan,
        prompt: "First",
        message: { before: "Hi ", after: "[[generated text]][[generated text]]\nBye" },
      },
    },
    {
      id: "preview-generation:1",
      input: {
        channel: "sms",
        loanContext: loan,
        prompt: "Second",
        message: { before: "Hi [[generated text]]", after: "[[generated text]]\nBye" },
      },
    },
  ]);
  expect(prepared.content![0]!.content!.map(({ attrs }) => attrs?.id)).toEqual([
    ...[undefined, "a", "preview-generation:1", "c"],
  ]);
});

test("lets nothing that was typed pass for markup", () => {
  const link = { ...text('"><img src=x>'), marks: [{ type: "link", attrs: { href: "javascript:alert(1)" } }] };
  expect(messageHtml(doc([link]))).toBe("<p>&quot;&gt;&lt;img src=x&gt;</p>");
  expect(messageHtml(doc([text("<b>")]))).toBeUndefined();
});
