import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { VELTO_NAME, VELTO_NAME_PLACE, VELTO_SYMBOL } from "@velto/ui/lib/pictures/velto-mark";
import type { Context } from "hono";
import { html, raw } from "hono/html";
import type { HtmlEscapedString } from "hono/utils/html";

type Html = HtmlEscapedString | Promise<HtmlEscapedString>;
type PageStatus = 200 | 400 | 401 | 403 | 404 | 410 | 429;

const FONT_PATH = "/assets/inter.woff2";

/** The program's own colours and sizes; these pages have no build of their own. */
const style = `
@font-face { font-family: "Inter Variable"; src: url("${FONT_PATH}") format("woff2"); font-weight: 100 900; font-display: swap; }
:root {
  color-scheme: light dark;
  --background: #ffffff; --foreground: #1a1a1c; --muted-foreground: #68686f; --card: #ffffff;
  --primary: #262a3d; --primary-hover: #353a52; --primary-foreground: #ffffff; --ring: #018dff;
  --border: rgb(24 24 36 / 9%); --field: rgb(24 24 36 / 53%); --field-strong: rgb(24 24 36 / 70%);
  --destructive-foreground: #b91c1c; --destructive-border: rgb(220 38 38 / 36%); --muted: #f4f4f5;
}
@media (prefers-color-scheme: dark) {
  :root {
    --background: #191919; --foreground: #ececee; --muted-foreground: #a0a0a6; --card: #1e1e1f;
    --primary: #ececf0; --primary-hover: #ffffff; --primary-foreground: #1a1a1c;
    --border: rgb(255 255 255 / 9%); --field: rgb(255 255 255 / 38%); --field-strong: rgb(255 255 255 / 55%);
    --destructive-foreground: #f97676; --destructive-border: rgb(236 73 71 / 50%); --muted: #262627;
  }
}
* { box-sizing: border-box; margin: 0; }
body {
  min-height: 100vh; padding: clamp(32px, 18vh, 180px) 20px 32px; display: grid; place-items: start center;
  background: var(--background); color: var(--foreground);
  font: 400 13px/22px "Inter Variable", system-ui, sans-serif; -webkit-font-smoothing: antialiased;
}
main { width: 100%; max-width: 320px; text-wrap: pretty; }
.wordmark { display: block; height: 22px; margin-bottom: 28px; }
h1 { font-size: 20px; line-height: 28px; font-weight: 600; letter-spacing: -0.16px; }
h1 + p { margin-top: 4px; color: var(--muted-foreground); }
p + p { margin-top: 8px; }
strong { font-weight: 500; color: var(--foreground); overflow-wrap: anywhere; }
form { margin-top: 24px; display: grid; gap: 16px; }
.field { display: grid; gap: 6px; }
label { font-weight: 500; }
input {
  width: 100%; height: 36px; padding: 0 11px; border: 1px solid var(--field); border-radius: 8px;
  background: var(--card); color: inherit; font: inherit; font-weight: 400; box-shadow: 0 1px 2px rgb(0 0 0 / 5%);
}
input:hover { border-color: var(--field-strong); }
input[aria-invalid] { border-color: var(--destructive-border); box-shadow: none; }
input:is(:focus-visible, [aria-invalid]:focus-visible) { outline: 1px solid var(--ring); outline-offset: 0; border-color: var(--ring); }
.hint { font-size: 12px; line-height: 16px; font-weight: 400; color: var(--muted-foreground); }
.error { font-size: 12px; line-height: 16px; color: var(--destructive-foreground); }
button, .button {
  display: flex; align-items: center; justify-content: center; width: 100%; height: 36px; padding: 0 14px; border: 0;
  border-radius: 32px; corner-shape: squircle; background: var(--primary); color: var(--primary-foreground);
  font: inherit; font-weight: 500; text-decoration: none; cursor: pointer; box-shadow: 0 1px 2px rgb(0 0 0 / 5%);
}
@supports not (corner-shape: squircle) { button, .button { border-radius: 10px; } }
button:hover, .button:hover { background: var(--primary-hover); }
button:focus-visible, .button:focus-visible { outline: 2px solid var(--ring); outline-offset: 1px; }
.button { margin-top: 24px; }
/* Telephones enlarge the page for any smaller text that is typed into, and leave it so. */
@media (pointer: coarse) { input { height: 44px; font-size: 16px; } button, .button { height: 44px; font-size: 15px; } }
a:not(.button) { color: inherit; }
.after { margin-top: 16px; font-size: 12px; line-height: 16px; color: var(--muted-foreground); }
`;

const styleHash = createHash("sha256").update(style).digest("base64");

const headers = {
  "cache-control": "no-store",
  "content-security-policy": `default-src 'none'; style-src 'sha256-${styleHash}'; font-src 'self'; img-src data:; form-action 'self'; base-uri 'none'; frame-ancestors 'none'`,
  "x-frame-options": "DENY",
  "x-content-type-options": "nosniff",
  // Not "no-referrer": it would also hide the form's origin, which the answer to a form depends on.
  "referrer-policy": "same-origin",
};

const wordmark = raw(
  `<svg class="wordmark" viewBox="60 0 2340 600" role="img" aria-label="Velto" fill="currentColor" fill-rule="evenodd"><path d="${VELTO_SYMBOL}"/><path transform="${VELTO_NAME_PLACE}" d="${VELTO_NAME}"/></svg>`,
);
const icon = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="60 60 480 480"><path fill="#fff" d="M150 170h300v260H150Z"/><path fill="#262a3d" fill-rule="evenodd" d="${VELTO_SYMBOL}"/></svg>`,
)}`;

type Page = { title: string; body: Html; status?: PageStatus; refresh?: string };

export function showPage(context: Context, { title, body, status = 200, refresh }: Page): Response | Promise<Response> {
  const document = html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${title} · Velto</title>
        <link rel="icon" href="${icon}" />
        ${refresh ? html`<meta http-equiv="refresh" content="0; url=${refresh}" />` : ""}
        <style>${raw(style)}</style>
      </head>
      <body>
        <main>${wordmark} ${body}</main>
      </body>
    </html>`;
  return context.html(document, status, headers);
}

/** A page that only says something: what happened, and what to do now. */
export function showMessage(context: Context, status: PageStatus, title: string, text: string) {
  return showPage(context, {
    title,
    status,
    body: html`<h1>${title}</h1>
      <p>${text}</p>`,
  });
}

type Field = {
  label: string;
  name: string;
  type: "text" | "email" | "password";
  autocomplete: string;
  value?: string;
  hint?: string;
  invalid?: boolean;
  focus?: boolean;
  limits?: string;
};

export function field(options: Field): Html {
  const { label, name, type, autocomplete, value = "", hint, invalid, focus, limits = "" } = options;
  const described = [hint && `${name}-hint`, invalid && "error"].filter(Boolean).join(" ");
  return html`<div class="field">
    <label for="${name}">${label}</label>
    <input
      id="${name}"
      name="${name}"
      type="${type}"
      autocomplete="${autocomplete}"
      value="${value}"
      required
      ${raw(limits)}
      ${described ? html`aria-describedby="${described}"` : ""}
      ${raw(invalid ? 'aria-invalid="true"' : "")}
      ${raw(focus ? "autofocus" : "")}
    />
    ${hint ? html`<span class="hint" id="${name}-hint">${hint}</span>` : ""}
  </div>`;
}

export function errorLine(text: string | undefined): Html {
  return text ? html`<p class="error" id="error" role="alert">${text}</p>` : html``;
}

/** The letters of the program; without the file the system's own are shown. */
export async function showFont(context: Context): Promise<Response> {
  const file = createRequire(import.meta.url).resolve("@fontsource-variable/inter/files/inter-latin-wght-normal.woff2");
  return context.body(await readFile(file), 200, {
    "content-type": "font/woff2",
    "cache-control": "public, max-age=31536000, immutable",
  });
}
