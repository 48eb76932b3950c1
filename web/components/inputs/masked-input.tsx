import { mergeProps } from "@base-ui/react/merge-props";
import { Input, type InputProps } from "@velto/ui/components/input";
import { useFormattedInput } from "@velto/ui/hooks/use-formatted-input";

/** How a stored text is formatted for members, and read back while they type. */
export interface Mask {
  /** The meaningful characters; all others are formatting. */
  accepts: RegExp;
  /** The stored form of a typed text; undefined if the last key can't be accepted. */
  read: (text: string) => string | undefined;
  write: (plain: string) => string;
  /** Normalises the stored form, so that equal amounts are equal texts. */
  tidy?: (plain: string) => string;
  /** The format while the member isn't typing. */
  show?: (plain: string) => string;
}

export type MaskedInputProps = Omit<InputProps, "onValueCommitted" | "type" | "value"> & {
  mask: Mask;
  value: string;
  /** Called at each keystroke. */
  onValueChange: (value: string) => void;
};

/** An input that adds commas, hyphens and signs while the member types. Characters that don't fit can't be typed. */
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
