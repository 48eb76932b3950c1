import { Crumbs } from "@/app/frame/crumbs/crumbs";
import { preloadable } from "@/lib/data/preloadable";
import { ALL_INTEGRATIONS } from "./definitions";

/** Shows a service's name as its company writes it. */
export const IntegrationCrumbs = preloadable<{ params: { slug: string } }>(({ params: { slug } }) => (
  <Crumbs page={ALL_INTEGRATIONS.find(({ kind }) => kind === slug)?.title ?? "Integration"} />
));
