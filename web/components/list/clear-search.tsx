import { Button, type ButtonProps } from "@velto/ui/components/button";
import { handOverFocus } from "@velto/ui/lib/focus/hand-over-focus";

interface ClearSearchProps extends Omit<ButtonProps, "onClick"> {
  onClear: () => void;
}

/** Stands where a search has found nothing, and goes with it: the page's search field takes the focus for the next word. */
export const ClearSearch = ({ onClear, children, ...props }: ClearSearchProps) => (
  <Button
    variant="outline"
    {...props}
    onClick={({ currentTarget }) => {
      handOverFocus(currentTarget, currentTarget.closest("main")?.querySelector("input[type=search]"));
      onClear();
    }}
  >
    {children}
    Clear Search
  </Button>
);
