/** The heading under which a moment stands, in local time. Weeks begin on Sunday. */
export function activityGroupName(timestamp: number, now: Date): string {
  // Days are counted on the calendar: those of a clock change last 23 or 25 hours.
  const daysBack = (days: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() - days).getTime();
  const groups: [string, number][] = [
    ["Today", daysBack(0)],
    ["Yesterday", daysBack(1)],
    ["This Week", daysBack(now.getDay())],
    ["This Month", new Date(now.getFullYear(), now.getMonth(), 1).getTime()],
    ["This Year", new Date(now.getFullYear(), 0, 1).getTime()],
  ];
  return (
    groups.find(([, start]) => timestamp >= start)?.[0] ?? String(new Date(timestamp).getFullYear()).padStart(4, "0")
  );
}

/** In the order of their first entry, as the day stands now. */
export function groupActivities<Activity extends { happenedAt: number }>(
  activities: readonly Activity[],
  now: Date,
): Map<string, Activity[]> {
  const groups = new Map<string, Activity[]>();
  for (const activity of activities) {
    const name = activityGroupName(activity.happenedAt, now);
    const group = groups.get(name);
    if (group) group.push(activity);
    else groups.set(name, [activity]);
  }
  return groups;
}
