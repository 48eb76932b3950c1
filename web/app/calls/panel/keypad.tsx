import { Button } from "@velto/ui/components/button";

const KEYS = ["1", "2", "3", "4", "5", "6", "7", "8", "9", "*", "0", "#"] as const;

/** In a low window the panel scrolls, and the keys would open out of sight. */
function bringIntoView(keys: HTMLElement | null) {
  keys?.scrollIntoView({ block: "nearest" });
}

interface KeypadProps {
  disabled: boolean;
  onPress: (digit: string) => void;
}

export function Keypad({ disabled, onPress }: KeypadProps) {
  return (
    <div ref={bringIntoView} role="group" aria-label="Call Keypad" className="grid grid-cols-3 gap-1.5">
      {KEYS.map((digit) => (
        <Button
          key={digit}
          variant="secondary"
          size="lg"
          className="font-mono tabular-nums"
          aria-label={`Send ${digit}`}
          disabled={disabled}
          onClick={() => onPress(digit)}
        >
          {digit}
        </Button>
      ))}
    </div>
  );
}
