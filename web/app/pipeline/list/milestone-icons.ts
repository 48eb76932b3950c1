import { createIcon, line, ring } from "@velto/ui/components/icons/create-icon";

export const ContactedIcon = createIcon(
  "ContactedIcon",
  { sized: true },
  ring(10, 8, 4),
  line("M3 20.5c0-4 3-6.5 7-6.5 1 0 2 .15 2.8.45M15 18.5l2.25 2.25L21.5 16"),
);

export const CreditPulledIcon = createIcon(
  "CreditPulledIcon",
  { sized: true },
  line("M10 21H7a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v5M9 7.5h6M9 11.5h2"),
  ring(15.5, 16, 3.5),
  line("m18.25 18.75 2.75 2.75"),
);

export const PreApprovedIcon = createIcon(
  "PreApprovedIcon",
  { sized: true },
  ring(12, 9, 6),
  line("m8.5 14-1.5 8 5-2.75L17 22l-1.5-8"),
);

export const ApplicationIcon = createIcon(
  "ApplicationIcon",
  { sized: true },
  line("M5 17v-3.5L15.25 3.25a2 2 0 0 1 2.8 0l.7.7a2 2 0 0 1 0 2.8L8.5 17ZM4 21h16"),
);

export const ProcessingIcon = createIcon(
  "ProcessingIcon",
  { sized: true },
  line("M12 3v4M12 17v4M3 12h4M17 12h4M5.65 5.65l2.8 2.8M15.55 15.55l2.8 2.8M18.35 5.65l-2.8 2.8M8.45 15.55l-2.8 2.8"),
);

export const SubmittalIcon = createIcon("SubmittalIcon", { sized: true }, ring(12, 12, 9), line("m9 15 6-6M10 9h5v5"));

export const ResubmittalIcon = createIcon(
  "ResubmittalIcon",
  { sized: true },
  line("M20 12a8 8 0 1 1-2.5-5.8L20 8.5M20 4v4.5h-4.5"),
);

export const DocsOutIcon = createIcon(
  "DocsOutIcon",
  { sized: true },
  line(
    "M5 9.5V5a2 2 0 0 1 2-2h7l5 5v11a2 2 0 0 1-2 2h-4M14 3v5h5M3.5 20.5v-2.75l5.6-5.6a1.4 1.4 0 0 1 2 0l.75.75a1.4 1.4 0 0 1 0 2l-5.6 5.6Z",
  ),
);

export const FundedIcon = createIcon(
  "FundedIcon",
  { sized: true },
  line(
    "M5 6h14a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2ZM3 10a4 4 0 0 0 4-4M21 10a4 4 0 0 1-4-4M3 14a4 4 0 0 1 4 4M21 14a4 4 0 0 0-4 4",
  ),
  ring(12, 12, 2),
);

export const PurchasedIcon = createIcon(
  "PurchasedIcon",
  { sized: true },
  ring(15.5, 9.5, 3),
  ring(9.5, 5.5, 2.5),
  line(
    "M3 13.5h2.75c2 0 2.75 2 4.75 2H13a1.75 1.75 0 0 1 0 3.5H9.5M14.5 17l4-1.75a1.7 1.7 0 0 1 1.5 3L13.5 21a6 6 0 0 1-4.5 0l-3-1.25H3",
  ),
);

export const CompletedIcon = createIcon(
  "CompletedIcon",
  { sized: true },
  line("M7 4h10v6a5 5 0 0 1-10 0ZM7 6H4v1.5A3.5 3.5 0 0 0 7.25 11M17 6h3v1.5A3.5 3.5 0 0 1 16.75 11M12 15v5M8 20h8"),
);
