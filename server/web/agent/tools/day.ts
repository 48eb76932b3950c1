import { api } from "@velto/backend/convex/_generated/api";
import { agoIn, daysSince, localTime, momentAt } from "../local-time";
import { taskTold } from "./open-work";
import { readRefusals } from "./refusals";
import { tool } from "./tool";

const MOST = 15;
const first = { cursor: null, numItems: MOST };

const getMyDay = tool({
  name: "get_my_day",
  description:
    "Reads the member's own day: open tasks (who waits for an answer or a call back, and since when), the next appointments and meetings, and unread messages (who wrote, by text or e-mail). Nothing of colleagues.",
  input: {},
  async begin(_, { backend, timeZone }) {
    const [tasks, meetings, unread] = await Promise.all([
      backend.query(api.tasks.list, { status: "open", paginationOpts: first }),
      backend.query(api.calendarEvents.listMine, { nowDate: Date.now(), tab: "upcoming", paginationOpts: first }),
      backend.query(api.inbox.list, { unreadOnly: true, paginationOpts: first }),
    ]);
    const loanIds = [...tasks.page, ...meetings.page].flatMap(({ loanId }) => loanId ?? []);
    const [loans, refusals] = await Promise.all([
      backend.query(api.agentLoans.some, { loanIds: [...new Set(loanIds)] }),
      readRefusals(
        backend,
        tasks.page.map(({ way }) => ({ mobilePhone: way })),
      ),
    ]);
    const appointmentAt = (start: string | number, theirZones: readonly string[] | undefined) =>
      `${localTime(new Date(start), timeZone, { weekday: "long" })}, ${momentAt(new Date(start), timeZone, theirZones)}`;
    const loanOf = ({ loanId }: { loanId?: string | undefined }) => loans.find(({ _id }) => _id === loanId);
    return {
      result: {
        now: momentAt(Date.now(), timeZone),
        openTasks: tasks.page.map((task, place) => {
          const since = task.lastInboundAt ?? task.updatedAt;
          return {
            loanKey: loanOf(task)?.loanKey,
            task: taskTold({ ...task, assigneeName: undefined }),
            since: `${momentAt(since, timeZone)}, ${agoIn(daysSince(since, timeZone))}`,
            refuses: refusals[place],
          };
        }),
        hasMoreTasks: !tasks.isDone,
        appointments: meetings.page
          .filter(({ event }) => !event.is_cancelled)
          .map(({ event: { title, start, location }, contacts, loanId }) => ({
            at:
              "date" in start
                ? `${start.date}, all day`
                : appointmentAt(start.date_time, loanOf({ loanId })?.timeZones),
            loanKey: loanOf({ loanId })?.loanKey,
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
