import { mergeProps } from "@base-ui/react/merge-props";
import { Input, type InputProps } from "@velto/ui/components/input";
import { useFormattedInput } from "@velto/ui/hooks/use-formatted-input";

/** How a plain text is written for members, and read back while they type. */
export interface Mask {
  /** The characters that carry the meaning; all others only arrange it. */
  accepts: RegExp;
  /** The plain text, or nothing where the last key can't be taken. */
  read: (text: string) => string | undefined;
  write: (plain: string) => string;
  /** What the page holds of it: the same amount is the same text. */
  tidy?: (plain: string) => string;
  /** How it is written while nobody types. */
  show?: (plain: string) => string;
}

export type MaskedInputProps = Omit<InputProps, "onValueCommitted" | "type" | "value"> & {
  mask: Mask;
  value: string;
  /** Told at each keystroke. */
  onValueChange: (value: string) => void;
};

/** A text that gets its commas, hyphens and signs while it is typed. What doesn't belong into it can't be typed. */
export function MaskedInput({ mask, value, onValueChange, ...props }: MaskedInputProps) {
  const { accepts, read, write, tidy = String, show = write } = mask;
  const { inputProps } = useFormattedInput<string>({
    value,
    format: show,
    parse: (text) => ({ value: tidy(read(text) ?? "") }),
    arrange: (text, previous) => {
      const plain = read(text);
      return plain === undefined ? previous : write(plain);
    },
    accepts,
    onValueChange,
  });
  return <Input {...mergeProps<typeof Input>(inputProps, props)} />;
}
