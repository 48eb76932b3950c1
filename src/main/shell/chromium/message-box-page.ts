export const MESSAGE_BOX_PATH = "/message-box";

/** Shows a question in a window of its own; `ask` waits for the number of the button that the user presses. */
export const MESSAGE_BOX = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="color-scheme" content="light dark">
<title>Velto</title>
<style>
  :root { --page: #fff; --ink: #1a1a1c; --quiet: #68686f; --line: rgb(24 24 36 / 14%); --main: #262a3d; --on-main: #fff;
    --hover: rgb(24 24 36 / 5%); --error: #dc2626; --info: #018dff }
  @media (prefers-color-scheme: dark) {
    :root { --page: #171717; --ink: #ececee; --quiet: #a0a0a6; --line: rgb(255 255 255 / 14%); --main: #ececf0;
      --on-main: #1a1a1c; --hover: rgb(255 255 255 / 7%); --error: #ec4947 }
  }
  * { box-sizing: border-box; margin: 0 }
  body { background: var(--page); color: var(--ink); font: 13px/22px "Inter Variable", Inter, system-ui, sans-serif;
    cursor: default; user-select: none }
  main { display: grid; grid-template-columns: 20px 1fr; gap: 0 12px; padding: 20px }
  svg { width: 20px; height: 20px; margin-top: 2px; fill: none; stroke: var(--error); stroke-width: 1.6;
    stroke-linecap: round }
  .info svg { stroke: var(--info) }
  h1 { font-size: 15px; line-height: 24px; font-weight: 600; letter-spacing: -.1px; overflow-wrap: anywhere }
  p { grid-column: 2; color: var(--quiet); white-space: pre-wrap; overflow-wrap: anywhere; user-select: text;
    max-height: 320px; overflow: auto }
  footer { grid-column: 1 / -1; display: flex; flex-direction: row-reverse; gap: 8px; margin-top: 20px }
  button { height: 32px; padding: 0 14px; border: 1px solid var(--line); border-radius: 32px; background: none;
    color: inherit; font: inherit; font-weight: 500 }
  @supports (corner-shape: squircle) { button { corner-shape: squircle } }
  button:hover { background: var(--hover) }
  button.main { border-color: transparent; background: var(--main); color: var(--on-main) }
  button:focus-visible { outline: 2px solid #018dff; outline-offset: 1px }
</style>
<main role="alertdialog" aria-labelledby="message" aria-describedby="detail">
  <svg viewBox="0 0 20 20" aria-hidden="true"><circle cx="10" cy="10" r="8"/><path d="M10 6v4.6M10 13.8v.1"/></svg>
  <h1 id="message"></h1>
  <p id="detail"></p>
  <footer></footer>
</main>
<script>
  function ask({ type, title, message, detail, buttons, defaultId = 0, cancelId }) {
    document.title = title;
    document.body.className = type;
    document.getElementById("message").textContent = message;
    document.getElementById("detail").textContent = detail ?? "";
    return new Promise((resolve) => {
      const row = document.querySelector("footer");
      row.replaceChildren(...buttons.map((text, index) => {
        const button = document.createElement("button");
        button.textContent = text;
        button.className = index === defaultId ? "main" : "";
        button.onclick = () => resolve(index);
        return button;
      }));
      row.children[defaultId]?.focus();
      addEventListener("keydown", (event) => {
        if (event.key === "Escape" && cancelId !== undefined) resolve(cancelId);
      });
    });
  }
</script>
</html>`;
