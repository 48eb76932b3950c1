/*
 * Connects the phone functions to the formatted input: writePhone shows the stored number, while
 * readPhone and readPastedPhone turn typed and pasted text into values.
 */
import { type FormattedInputOptions, useFormattedInput } from "@velto/ui/hooks/use-formatted-input";
import { arrangePhone, readPastedPhone, readPhone, writePhone } from "./phone-text";

type PhoneTextOptions = Pick<FormattedInputOptions<string>, "onValueChange" | "onValueCommitted" | "value">;

export const usePhoneText = (options: PhoneTextOptions) =>
  useFormattedInput({
    format: writePhone,
    parse: readPhone,
    parsePaste: readPastedPhone,
    arrange: arrangePhone,
    ...options,
  });
