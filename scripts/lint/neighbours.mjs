// Finds style rules by which nearly every element hangs on its neighbours. The engine then works all of them out anew
// with each row that comes or goes, whatever screen it is on.
import { existsSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";

/** Attributes are looked up by their name alone, and these are on nearly every element. */
const SHARED = ["class", "data-slot", "style"];

// What a flat selector keeps of a compound: "." is looked up with few elements, "=" only compared, "^" looks at what follows.
const NARROW = /[\w.#]/;
const CHOOSY = /[\w.#=]/;

const lastCompound = (selector) =>
  selector
    .trim()
    .split(/[\s>+~]+/)
    .at(-1);

function flatPseudo(_, name, inside = "") {
  if (name === "has") return /^\s*[+~]/.test(inside) ? "^" : "";
  if (name !== "is" && name !== "where") return "";
  const ends = inside.split(",").map(lastCompound);
  if (ends.every((each) => NARROW.test(each))) return ".";
  return ends.every((each) => CHOOSY.test(each)) ? "=" : "";
}

/** Attributes and brackets from the inside out, until only compounds and what joins them are left. */
function flatten(selector) {
  const innermost = /::?([\w-]+)(?:\(([^()]*)\))?(?![\w(-])/;
  let rest = selector.replaceAll(/\[([\w-]+)([^\]]*)\]/g, (_, name, value) =>
    SHARED.includes(name) ? value && "=" : ".",
  );
  while (innermost.test(rest)) rest = rest.replace(innermost, flatPseudo);
  return rest;
}

/** Whether a selector, with `&` resolved, makes nearly every element hang on its neighbours. */
export const isCostly = (selector) =>
  flatten(selector)
    .split(",")
    .some((each) => {
      const parts = each.trim().split(/(?=[\s>+~])\s*([>+~]?)\s*/);
      return parts.some((part, place) => {
        if (place % 2) return false;
        const [before = "", joint = ""] = parts.slice(Math.max(place - 2, 0), place);
        // One particular part right after another one concerns a single neighbour.
        const needed = joint === "+" && CHOOSY.test(before) ? CHOOSY : NARROW;
        return (/[+~]/.test(joint) && !needed.test(part)) || (part.includes("^") && !CHOOSY.test(part));
      });
    });

/** The costly selectors of a style sheet, and of those of this house that it imports. */
export function costlySelectors(file) {
  if (!existsSync(file) || file.includes("node_modules")) return [];
  const css = readFileSync(file, "utf8").replaceAll(/\/\*[\s\S]*?\*\//g, "");
  const imported = [...css.matchAll(/@import "(\.[^"]+)"/g)].flatMap(([, name]) =>
    costlySelectors(join(dirname(file), name)),
  );
  const parents = [];
  const found = [];
  const plain = css.replaceAll(/"[^"]*"/g, (text) => text.replaceAll(/[{};]/g, ""));
  for (const [, text, end] of plain.matchAll(/([^{};]*)([{};])/g)) {
    if (end === "}") parents.pop();
    if (end !== "{") continue;
    const selector = text.trim().replaceAll(/\s+/g, " ");
    const parent = parents.at(-1) ?? "";
    const resolved = selector.replaceAll("&", `:is(${parent})`);
    parents.push(selector.startsWith("@") ? parent : resolved);
    if (!selector.startsWith("@") && isCostly(resolved)) found.push(selector);
  }
  return [...imported, ...found];
}

const message = (selector) =>
  `"${selector}" makes nearly every element hang on its neighbours. Name a class or a kind of element, or use :not(:first-child).`;

export const neighbours = {
  create(context) {
    const checkClasses = (node, text) => {
      for (const [, selector] of text.matchAll(/\[(&(?:[^\s[\]]|\[[^\]]*\])*)\]:/g))
        if (isCostly(selector.replaceAll("_", " ").replaceAll("&", ".class")))
          context.report({ node, message: message(selector) });
    };
    return {
      ImportDeclaration(node) {
        if (!node.source.value.endsWith(".css")) return;
        const file = createRequire(context.filename).resolve(node.source.value);
        for (const selector of costlySelectors(file)) context.report({ node, message: message(selector) });
      },
      Literal: (node) => typeof node.value === "string" && checkClasses(node, node.value),
      TemplateElement: (node) => checkClasses(node, node.value.raw),
    };
  },
};
