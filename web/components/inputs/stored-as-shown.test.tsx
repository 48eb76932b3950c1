import { NumberField, NumberFieldInput } from "@velto/ui/components/number-field";
import { dice } from "@velto/utils/testing/dice";
import type { ReactElement } from "react";
import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { userEvent } from "vitest/browser";
import { DatePicker } from "./date-picker";
import { PhoneNumberInput } from "./phone-number-input";

type Store = (value: unknown) => void;
type Case = {
  draw: (store: Store) => ReactElement;
  /** What a person reads who sees only the text. */
  read: (shown: string) => unknown;
  stored: unknown;
  keys: string;
};

const CASES: Record<string, Case> = {
  phone: {
    draw: (store) => <PhoneNumberInput value="+12165550123" onValueCommitted={store} />,
    read: (shown) => (shown ? `+1${shown.replace(/\D/g, "")}` : undefined),
    stored: "+12165550123",
    keys: "2345678901x-",
  },
  amount: {
    draw: (store) => (
      <NumberField defaultValue={412000} onValueCommitted={store} format={{ style: "currency", currency: "USD" }}>
        <NumberFieldInput />
      </NumberField>
    ),
    read: (shown) => (shown ? Number(shown.replace(/[$,]/g, "")) : null),
    stored: 412000,
    keys: "1234567890.,k",
  },
  date: {
    draw: (store) => <DatePicker value="2024-03-14" onValueCommitted={store} />,
    read: (shown) => shown,
    stored: "2024-03-14",
    keys: "0123456789201121/",
  },
};

const MOVES = ["{Backspace}", "{Backspace}", "{Delete}", "{ArrowLeft}", "{ArrowRight}", "{Home}", "{End}"];

it.each(Object.entries(CASES))(
  "after any keys the stored %s is the one that stands in the field",
  async (_, { draw, read, keys, ...rest }) => {
    let { stored } = rest;
    await render(draw((value) => (stored = value)));
    const input = document.querySelector<HTMLInputElement>("input:not([aria-hidden])")!;
    const { below: random } = dice(11);
    let taken = 0;
    for (let round = 0; round < 60; round++) {
      const before = stored;
      const typed = Array.from({ length: 1 + random(12) }, () =>
        random(3) ? keys[random(keys.length)]! : MOVES[random(MOVES.length)]!,
      ).join("");
      input.focus();
      await userEvent.keyboard(typed);
      input.blur();
      // Rendered once more, with or without the error.
      await Promise.resolve();
      const isRefused = document.querySelector("[role=alert]") !== null;
      expect(stored, `${typed} leaves "${input.value}"`).toEqual(isRefused ? before : read(input.value));
      if (!isRefused) taken++;
    }
    // The test would also pass if the field refused everything, so count what it accepts.
    expect(taken).toBeGreaterThan(5);
  },
);
