import type { STATUS_NUMBERS } from "@velto/loan/loan-lifecycle";
import type { AppColor } from "@velto/utils/app-color";

export type StatusNumber = (typeof STATUS_NUMBERS)[number];

/** What the status numbers of older loans stood for. */
export const milestoneMap: Readonly<Record<StatusNumber, string>> = {
  "0": "NEW",
  "1": "ATTEMPTED",
  "2": "CONTACTED",
  "3": "CREDIT_PULLED",
  "4": "PRE_APPROVED",
  "5": "APPLICATION",
  "6": "PROCESSING",
  "7": "SUBMITTAL",
  "8": "RESUBMITTAL",
  "9": "CONDITIONALLY_APPROVED",
  "10": "FINAL_APPROVED",
  "11": "DOCS_OUT",
  "12": "FUNDED",
  "13": "PURCHASED",
  "14": "COMPLETED",
  "15": "WITHDRAWN",
  "16": "DENIED",
};

/** Classes of the icon, and the app colour of everything else that stands for a milestone. */
export const MILESTONE_COLOR: Readonly<Record<StatusNumber, { icon: string; main: AppColor }>> = {
  "0": { icon: "text-yellow-600", main: "yellow" },
  "1": { icon: "text-teal-600", main: "blue" },
  "2": { icon: "text-indigo-600", main: "blue" },
  "3": { icon: "text-blue-600", main: "blue" },
  "4": { icon: "text-sky-600", main: "blue" },
  "5": { icon: "text-cyan-600", main: "light blue" },
  "6": { icon: "text-violet-600", main: "purple" },
  "7": { icon: "text-purple-600", main: "purple" },
  "8": { icon: "text-fuchsia-600", main: "pink" },
  "9": { icon: "text-lime-600", main: "green" },
  "10": { icon: "text-green-600", main: "green" },
  "11": { icon: "text-amber-600", main: "gold" },
  "12": { icon: "text-emerald-600", main: "green" },
  "13": { icon: "text-orange-600", main: "orange" },
  "14": { icon: "text-rose-600", main: "pink" },
  "15": { icon: "text-pink-600", main: "pink" },
  "16": { icon: "text-red-600", main: "red" },
};
