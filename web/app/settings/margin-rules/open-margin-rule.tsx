import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { MarginRuleRow } from "./margin-rule-writes";

const load = () => import("./margin-rule-modals");
const NewMarginRuleModal = dynamic(async () => (await load()).NewMarginRuleModal, { loading: DialogLoading });
const EditMarginRuleModal = dynamic(async () => (await load()).EditMarginRuleModal, { loading: DialogLoading });

export const openNewMarginRule = () =>
  globalDialog.openWithPayload({ title: "New Margin Rule", size: "3xl", content: <NewMarginRuleModal /> });

export const openMarginRule = (marginRule: MarginRuleRow) =>
  globalDialog.openWithPayload({
    title: "Edit Margin Rule",
    size: "3xl",
    content: <EditMarginRuleModal marginRule={marginRule} />,
  });
