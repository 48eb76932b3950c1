import { HoverLink } from "@/components/inputs/hover-link";

/** For members who have no number to text from. */
export const SetUpPhone = () => (
  <HoverLink href="/onboard-phone-system" className="text-foreground underline underline-offset-2">
    Set Up Phone
  </HoverLink>
);
