/** The heading under which a moment stands, in local time. Weeks begin on Sunday. */
export function activityGroupName(timestamp: number, now: Date): string {
  const today = new Date(now.getFullYear(), now.getMonth(), now.getDate()).getTime();
  // Days of 24 hours, also where the clock was changed in between.
  const daysBack = (days: number) => today - days * 86_400_000;
  const groups: [string, number][] = [
    ["Today", today],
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
