import { api } from "@velto/backend/convex/_generated/api";
import { localTime } from "../local-time";
import { taskTold } from "./open-work";
import { tool } from "./tool";

const MOST = 15;
const first = { cursor: null, numItems: MOST };

const getMyDay = tool({
  name: "get_my_day",
  description:
    "Reads the member's own day: open tasks (who waits for an answer or a call back), the next appointments and meetings, and unread messages (who wrote, by text or e-mail). Nothing of colleagues.",
  input: {},
  async begin(_, { backend, timeZone }) {
    const [tasks, meetings, unread] = await Promise.all([
      backend.query(api.tasks.list, { status: "open", paginationOpts: first }),
      backend.query(api.calendarEvents.listMine, { nowDate: Date.now(), tab: "upcoming", paginationOpts: first }),
      backend.query(api.inbox.list, { unreadOnly: true, paginationOpts: first }),
    ]);
    const time = (at: Date) => localTime(at, timeZone, { dateStyle: "full", timeStyle: "short" });
    return {
      result: {
        now: time(new Date()),
        openTasks: tasks.page.map((task) => taskTold({ ...task, assigneeName: undefined })),
        hasMoreTasks: !tasks.isDone,
        appointments: meetings.page
          .filter(({ event }) => !event.is_cancelled)
          .map(({ event: { title, start, location }, contacts }) => ({
            at: "date" in start ? `${start.date}, all day` : time(new Date(start.date_time)),
            title: title || "(no title)",
            with: contacts.map(({ fullName }) => fullName).join(", "),
            place: location,
          })),
        unreadMessages: unread.page.map((entry) => {
          if (entry.kind === "email") {
            const { from, message } = entry.row.latestMessage;
            return { from: from.name ?? from.address, words: message.slice(0, 200) };
          }
          const { participants, messages } = entry.row;
          const people = participants.flatMap(({ entity, name, phoneNumber }) =>
            entity.kind === "membership" ? [] : name || phoneNumber || [],
          );
          return { from: people.join(", "), words: messages.at(-1)?.body?.slice(0, 200) };
        }),
        hasMoreUnread: !unread.isDone,
      },
    };
  },
});

export const dayTools = [getMyDay];
