// Rules of this house for oxlint: which folder may import what, and habits that a compiler can't see.
import { dirname, join, relative, sep } from "node:path";
import { neighbours } from "./neighbours.mjs";

const MACHINE = ["electron", "node:", "npm:effect"];
const SCREENS = ["npm:react", "npm:react-dom", "packages/ui/components/", "web/"];
const PROGRAMS = ["src/", "server/", "web/"];

/**
 * The first entry whose folder holds a file decides for it. `refuse` names beginnings of what it may not import: folders
 * of this repository, `npm:` packages, `node:` modules; `but` lists exceptions.
 */
const WALLS = [
  {
    in: "packages/ui/",
    refuse: [...MACHINE, ...PROGRAMS, "packages/backend/", "packages/loan/", "npm:convex"],
    why: "The kit knows no loan, no backend and no machine.",
  },
  {
    in: "packages/backend/convex/partners/",
    refuse: [...MACHINE, ...SCREENS, ...PROGRAMS],
    // Only Node.js can look up the address behind a name.
    but: [["packages/backend/convex/partners/fetchOutside.ts", ["node:"]]],
    why: "Functions know neither screens nor machines.",
  },
  {
    in: "packages/",
    refuse: [...MACHINE, ...SCREENS, ...PROGRAMS, "packages/backend/"],
    // These scripts draw the parts that they are about.
    but: [
      ["packages/editor/", SCREENS],
      ["packages/agent-chat/", SCREENS],
      ["packages/voice/src/react/", SCREENS],
      ["packages/voice/", ["npm:effect"]],
      ["packages/backend/", ["packages/backend/"]],
    ],
    why: "Rules are values in, values out: no screen, no machine.",
  },
  {
    in: "web/lib/",
    refuse: [...MACHINE, "src/", "server/", "web/app/", "web/components/"],
    but: [["web/lib/", ["src/main/preload/desktop-types"]]],
    why: "What every feature stands on knows none of them.",
  },
  {
    in: "web/components/",
    refuse: [...MACHINE, "src/", "server/", "web/app/"],
    why: "Shared parts know no feature.",
  },
  {
    in: "web/",
    refuse: [...MACHINE, "src/", "server/"],
    but: [["web/", ["src/main/preload/desktop-types"]]],
    why: "Screens run in a sandboxed page: reach the machine through the bridge.",
  },
  { in: "src/renderer/", refuse: ["electron", "node:", "server/"], why: "Pages are sandboxed: use the bridge." },
  { in: "src/main/shell/electron/", refuse: SCREENS, why: "Node programs draw nothing." },
  {
    in: "src/main/",
    refuse: [...SCREENS, "electron"],
    but: [["src/main/preload/", ["electron"]]],
    why: "Node programs draw nothing, and only the adapter in shell/electron knows the platform.",
  },
  { in: "server/", refuse: SCREENS, why: "Node programs draw nothing." },
];

const isTest = (file) => /\.test\.tsx?$|\.support\.ts$|(^|\/)(testing|shell\/contract)\//.test(file);

/** Where an import leads, from the repository's root. */
function targetOf(file, source) {
  if (source.startsWith(".")) return join(dirname(file), source).split(sep).join("/");
  if (source.startsWith("@/")) return `web/${source.slice(2)}`;
  if (source.startsWith("@velto/")) return `packages/${source.slice("@velto/".length)}`;
  if (source.startsWith("node:") || source === "electron" || source.startsWith("electron/")) return source;
  return `npm:${source}`;
}

const beginsWith = (target, beginnings) =>
  beginnings.some((each) =>
    each.startsWith("npm:") ? target === each || target.startsWith(`${each}/`) : target.startsWith(each),
  );

/** Why a file may not import this; nothing when it may. */
export function refusal(file, source) {
  const target = targetOf(file, source);
  const wall = WALLS.find((each) => file.startsWith(each.in));
  if (wall && beginsWith(target, wall.refuse)) {
    const excepted = (wall.but ?? []).some(([folder, names]) => file.startsWith(folder) && beginsWith(target, names));
    if (!excepted) return wall.why;
  }
  if (file.startsWith("web/") && target.startsWith("packages/backend/") && !target.includes("/_generated/"))
    return "Pages share rules with the functions through packages, never their helpers.";
  const feature = /^web\/app\/([^/]+)\//.exec(target)?.[1];
  const own = /^web\/app\/([^/]+)\//.exec(file)?.[1];
  if (feature && own && feature !== own && feature !== "frame" && !target.startsWith(`web/app/${feature}/entry/`))
    return `Another feature opens its doors in ${feature}/entry.`;
}

const walls = {
  create(context) {
    const file = relative(context.cwd ?? process.cwd(), context.filename)
      .split(sep)
      .join("/");
    if (isTest(file)) return {};
    const check = (node) => {
      const source = node.source?.value;
      const why = typeof source === "string" && refusal(file, source);
      if (why) context.report({ node: node.source, message: why });
    };
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    };
  },
};

const BUILDERS = {
  query: "Use memberQuery of lib/functions: it knows who asks.",
  mutation: "Use memberMutation of lib/functions: it knows who asks.",
  action: "Use memberAction of lib/functions: it knows who asks.",
  internalQuery: "Import internalQuery from lib/functions.",
  internalMutation: "Import internalMutation from lib/functions: what others derive from its rows follows.",
  internalAction: "Import internalAction from lib/functions.",
};

/** Functions are made by builders that know who asks, and what follows from a write. */
const knownCaller = {
  create(context) {
    const file = relative(context.cwd ?? process.cwd(), context.filename)
      .split(sep)
      .join("/");
    if (!file.startsWith("packages/backend/convex/") || file.endsWith("/lib/functions.ts") || isTest(file)) return {};
    return {
      ImportDeclaration(node) {
        if (!/_generated\/server$|^convex\/server$/.test(node.source.value)) return;
        for (const each of node.specifiers)
          if (
            each.type === "ImportSpecifier" &&
            each.importKind !== "type" &&
            Object.hasOwn(BUILDERS, each.imported.name)
          )
            context.report({ node: each, message: BUILDERS[each.imported.name] });
      },
    };
  },
};

/** A preloadable component is called before anything is drawn, as a plain function. */
const plainPreloadable = {
  create(context) {
    let inside = 0;
    const isPreloadable = (node) => node.callee?.type === "Identifier" && node.callee.name === "preloadable";
    return {
      CallExpression(node) {
        if (isPreloadable(node)) inside += 1;
        const name = node.callee?.name ?? node.callee?.property?.name;
        if (inside > 0 && typeof name === "string" && /^use([A-Z]|$)/.test(name))
          context.report({ node, message: "A preloadable component is called before it is drawn: no hooks in it." });
      },
      "CallExpression:exit"(node) {
        if (isPreloadable(node)) inside -= 1;
      },
    };
  },
};

const isMissing = (argument) => !argument || (argument.type === "Identifier" && argument.name === "undefined");

/** Without a locale the system's own language decides how a number or a date reads. */
const ownLanguage = {
  create(context) {
    const message = "Name the language: LOCALE of @velto/utils/locale.";
    return {
      CallExpression(node) {
        const name = node.callee?.property?.name;
        if (/^toLocale(String|DateString|TimeString)$/.test(name ?? "") && isMissing(node.arguments[0]))
          context.report({ node, message });
      },
      NewExpression(node) {
        if (node.callee?.object?.name === "Intl" && isMissing(node.arguments[0])) context.report({ node, message });
      },
    };
  },
};

/** Where functions run on a hosted deployment, some parts of the web are missing. */
const MISSING_THERE = {
  "AbortSignal.timeout": "Use fetchWithin of @velto/utils/fetch-within.",
  "AbortSignal.any": "Use makeStop of @velto/utils/fetch-within.",
  "URL.canParse": "Use parseUrl of @velto/utils/parse-url.",
};
/** Packages that only pages and programs use. */
const ELSEWHERE = /^packages\/(ui|editor|agent-chat|voice)\//;

const everyRuntime = {
  create(context) {
    const file = relative(context.cwd ?? process.cwd(), context.filename)
      .split(sep)
      .join("/");
    if (!file.startsWith("packages/") || ELSEWHERE.test(file) || isTest(file)) return {};
    let isNode = false;
    return {
      Program({ body }) {
        isNode = body.some(({ directive }) => directive === "use node");
      },
      CallExpression({ callee }) {
        if (isNode) return;
        const name = callee.object?.name ? `${callee.object.name}.${callee.property?.name}` : callee.name;
        if (Object.hasOwn(MISSING_THERE, name)) context.report({ node: callee, message: MISSING_THERE[name] });
        if (name === "fetch" && file.startsWith("packages/backend/"))
          context.report({ node: callee, message: MISSING_THERE["AbortSignal.timeout"] });
      },
    };
  },
};

export default {
  meta: { name: "house" },
  rules: {
    "every-runtime": everyRuntime,
    walls,
    "known-caller": knownCaller,
    "plain-preloadable": plainPreloadable,
    "own-language": ownLanguage,
    neighbours,
  },
};
