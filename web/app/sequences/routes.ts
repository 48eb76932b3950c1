import { api } from "@velto/backend/convex/_generated/api";
import { crumbs, main } from "@/app/frame/levels";
import { only } from "@/app/frame/only";
import { queryPreload } from "@/lib/data/preloads";
import { type FeatureRoutes, leadsTo, type Level, screen } from "@/lib/navigation/routes";

const editor = () => import("./editor/sequence-page");

/** Both screens share the generated texts of previews. */
const sequences: Level = {
  component: screen(() => import("./message/sequence-generations"), "SequenceGenerationProvider"),
  loading: screen(() => import("./list/sequences-table"), "SequencesLoading"),
};
const layouts = [main, only("mayAdminister"), sequences];

/** The company's sequences are shared by all teams. */
const theList = leadsTo(() => "/workspace/sequences");

export const sequenceRoutes: FeatureRoutes = {
  pages: [
    { path: "/sequences", component: theList, layouts: [main] },
    { path: "/teams/:teamId/sequences", component: theList, layouts: [main] },
    {
      path: "/workspace/sequences",
      component: screen(() => import("./list/sequences-page"), "SequencesPage"),
      layouts,
    },
    {
      path: "/workspace/sequences/:sequenceId",
      component: screen(editor, "SequencePage"),
      layouts: [...layouts, { loading: screen(() => import("./editor/sequence-loading"), "SequenceLoading") }],
    },
  ],
  crumbs: [crumbs("/workspace/sequences/:sequenceId", screen(editor, "SequenceCrumbsPage"))],
  preloads: [queryPreload(api.sequenceDialTasks.getMine, {})],
};
