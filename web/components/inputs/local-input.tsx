import { mergeProps } from "@base-ui/react/merge-props";
import { Input, type InputProps } from "@velto/ui/components/input";
import { cn } from "@velto/ui/lib/parts/cn";
import { useOwnText } from "./use-own-text";

export type LocalInputProps = Omit<InputProps, "value" | "defaultValue" | "onValueChange"> & {
  /** What is stored. It never touches what somebody has typed. */
  initialValue: string;
  /** Told at each keystroke; may promise whether the text was stored. */
  onValueChange?: (text: string) => Promise<boolean> | void;
};

/** An input that keeps its own text. */
export function LocalInput({ className, initialValue, onValueChange, ...props }: LocalInputProps) {
  const { text, change, focusProps } = useOwnText(initialValue);
  return (
    <Input
      {...mergeProps<typeof Input>(focusProps, props)}
      className={cn("relative", className)}
      value={text}
      onValueChange={(typed) => void change(typed, onValueChange?.(typed))}
    />
  );
}
