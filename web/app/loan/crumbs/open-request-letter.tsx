import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { RequestLetterProps } from "./request-letter-dialog";

const RequestLetterDialog = dynamic(
  () => import("./request-letter-dialog").then((module) => module.RequestLetterDialog),
  { loading: DialogLoading },
);

export function openRequestLetter(props: RequestLetterProps): void {
  globalDialog.openWithPayload({
    title: "Request Letter of Explanation",
    size: "sm",
    content: <RequestLetterDialog {...props} />,
  });
}
