import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { ScheduleAppointmentProps } from "../appointments/schedule-appointment-modal";

const ScheduleAppointmentModal = dynamic(
  () => import("../appointments/schedule-appointment-modal").then((module) => module.ScheduleAppointmentModal),
  { loading: DialogLoading },
);

export function openScheduleAppointment(props: ScheduleAppointmentProps): void {
  globalDialog.openWithPayload({
    title: "New Appointment",
    size: "5xl",
    content: <ScheduleAppointmentModal {...props} />,
  });
}
