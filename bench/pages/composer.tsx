import "@velto/ui/styles.css";
import { Composer } from "@velto/ui/components/composer/composer";
import { ComposerInput } from "@velto/ui/components/composer/composer-input";
import type { ComposerPart } from "@velto/ui/composer/value";
import { useState } from "react";
import { createRoot } from "react-dom/client";

const TOKENS = 50;
const LENGTH = 10_000;

const text = "Please look at the terms of this loan before we lock. ".repeat(LENGTH / TOKENS / 54 + 1);
const long: ComposerPart[] = Array.from({ length: TOKENS }, (_, index) => [
  { type: "text" as const, text: text.slice(0, LENGTH / TOKENS) },
  { type: "mention" as const, id: `${index}`, label: `Borrower ${index}`, trigger: "@" },
]).flat();

function Page() {
  const [value, setValue] = useState<readonly ComposerPart[]>(long);
  return (
    <Composer value={value} onValueChange={setValue} triggers={[{ character: "@", items: [] }]}>
      <ComposerInput aria-label="Message" />
    </Composer>
  );
}

createRoot(document.getElementById("root")!).render(<Page />);
