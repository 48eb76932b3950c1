import { Crumbs } from "@/app/frame/crumbs/crumbs";
import { preloadable } from "@/lib/data/preloadable";

/** For names that don't follow from the address. */
const named = (name: string) => preloadable(() => <Crumbs page={name} />);

export const LetterCrumbs = named("Pre-Approval Letter");
export const EngagementCrumbs = named("Rules of Engagement");
