/** Links from outside lead to one entry by this name. */
export const activityAnchor = (activityId: string): string => `activity-${activityId}`;
