import { emptySequenceMessage, type OutboundSequenceStep } from "@velto/sequences/outbound-sequences";
import { BubbleTextSix16 } from "@velto/ui/components/icons/16px/bubble-text-six";
import { EmailOne16 } from "@velto/ui/components/icons/16px/email-one";
import { Telephone16 } from "@velto/ui/components/icons/16px/telephone16";
import { Mail, MessageCircle, Phone } from "lucide-react";
import type { ReactNode } from "react";

type Kind = OutboundSequenceStep["type"];

interface StepKind {
  label: string;
  icon: ReactNode;
  /** A solid icon for the small mark where a dragged step would land. */
  indicatorIcon: ReactNode;
}

export const STEP_KINDS: Record<Kind, StepKind> = {
  dial: { label: "Dial Lead", icon: <Telephone16 />, indicatorIcon: <Phone className="fill-current" /> },
  email: {
    label: "Send Email",
    icon: <EmailOne16 aria-hidden="true" />,
    indicatorIcon: <Mail className="fill-current/50" />,
  },
  sms: { label: "Send a Text", icon: <BubbleTextSix16 />, indicatorIcon: <MessageCircle className="fill-current" /> },
};

/** A new step has no delay and no text. */
export function newStep(type: Kind): OutboundSequenceStep {
  const common = { id: crypto.randomUUID(), wait: { amount: 0, unit: "minutes" as const } };
  switch (type) {
    case "dial":
      return { ...common, type };
    case "email":
      return { ...common, type, subject: "", body: emptySequenceMessage };
    case "sms":
      return { ...common, type, body: emptySequenceMessage };
    default:
      return type satisfies never;
  }
}
