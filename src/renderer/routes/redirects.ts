import { preloadable } from "@/lib/data/preloadable";
import { writeSearch } from "@/lib/navigation/location";
import { redirect } from "@/lib/navigation/signals";
import type { RouteProps, Screen } from "../router/entries";

/** An address that only leads to another one. */
const leadsTo = (target: (props: RouteProps) => string): Screen => {
  const component = preloadable<RouteProps>((props) => redirect(target(props)));
  return { load: async () => component, loaded: component };
};

const text = (value: unknown): string | undefined => (typeof value === "string" && value !== "" ? value : undefined);

/** Keeps the chips of a loan list on the way to another one. */
const withFilters = (path: string, { searchParams }: RouteProps) =>
  path + writeSearch({ filters: searchParams["filters"] });

export const redirects = {
  "/settings": leadsTo(() => "/settings/preferences"),
  "/settings/broker-compensation": leadsTo(() => "/settings/investors"),
  "/settings/automation": leadsTo(() => "/settings/ai#automation"),
  "/workspace": leadsTo(() => "/workspace/loans"),
  "/sequences": leadsTo(() => "/workspace/sequences"),
  "/teams/:teamId": leadsTo(({ params }) => `/teams/${encodeURIComponent(String(params["teamId"]))}/loans`),
  "/my-loans/appointments": leadsTo((props) => withFilters("/my-loans", props)),
  "/my-loans/credits": leadsTo((props) => withFilters("/my-loans/opportunities", props)),
  "/teams/:teamId/loans/credits": leadsTo((props) =>
    withFilters(`/teams/${encodeURIComponent(String(props.params["teamId"]))}/loans/opportunities`, props),
  ),
  "/workspace/loans/credits": leadsTo((props) => withFilters("/workspace/loans/opportunities", props)),
  "/meetings/:meetingId": leadsTo(
    ({ params, searchParams }) => `/meetings${writeSearch({ meetingId: params["meetingId"], q: searchParams["q"] })}`,
  ),
  "/messages": leadsTo(
    ({ searchParams }) => `/inbox${writeSearch({ conversationId: text(searchParams["conversationId"]) })}`,
  ),
  "/notifications": leadsTo(({ searchParams }) => {
    const notificationId = text(searchParams["notificationId"]);
    return `/inbox${writeSearch(notificationId ? { notificationId } : { notifications: "true" })}`;
  }),
} satisfies Record<string, Screen>;
