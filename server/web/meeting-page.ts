import { Hono } from "hono";
import { html } from "hono/html";
import { showPage } from "./page";

const MEETING = "com.veltoos.desktop://meetings?meetingId=";

/** Where a copied link to a meeting leads: it is shown by the program alone. */
export const meetingPage = () =>
  new Hono().get("/:tab?", (context) => {
    const link = MEETING + encodeURIComponent(context.req.query("meetingId") ?? "");
    const body = html`<h1>This Meeting Opens in Velto</h1>
      <a class="button" href="${link}">Open Velto</a>`;
    return showPage(context, { title: "Meeting", body, refresh: link });
  });
