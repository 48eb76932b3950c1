import { CodeBlock } from "@velto/ui/components/code-block";
import { DialogBody } from "@velto/ui/components/dialog";

/** What isn't JSON shows as it came. */
function indented(payload: string): string {
  if (!payload) return "{}";
  try {
    return JSON.stringify(JSON.parse(payload), null, 2);
  } catch {
    return payload;
  }
}

/** What the lead source sent. */
export function RawLeadPayload({ payload }: { payload: string }) {
  return (
    <DialogBody>
      <CodeBlock code={indented(payload)} language="json" />
    </DialogBody>
  );
}
