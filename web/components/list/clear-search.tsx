import { Button, type ButtonProps } from "@velto/ui/components/button";
import { handOverFocus } from "@velto/ui/lib/focus/hand-over-focus";

interface ClearSearchProps extends Omit<ButtonProps, "onClick"> {
  onClear: () => void;
}

/** Shown when a search has found nothing. It disappears with the search, so the page's search field gets the focus. */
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
