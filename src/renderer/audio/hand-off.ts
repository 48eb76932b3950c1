import { RuleError } from "@velto/utils/rule-error";
import { pendingCalls } from "@velto/voice/bridge/pending-calls";
import type { CreateCall } from "@velto/voice/client/voice-client";

/** A call's record that the runtime waits for. */
class ExpectedRecord {
  deliver!: (voiceCallId: string) => void;
  fail!: (message: string) => void;
  readonly id = new Promise<string>((resolve, reject) => {
    this.deliver = resolve;
    this.fail = (message) => reject(new RuleError(message));
  });
}

/** Joins a call that is already shown with its record, which the page that placed the call is still creating. */
export function makeHandOff() {
  const expected = pendingCalls<ExpectedRecord>((record) => record.fail("Call creation cancelled."));

  return {
    compare: expected.compare,
    deliver: (id: string, voiceCallId: string) => expected.get(id)?.deliver(voiceCallId),
    /** True when the runtime was waiting for this record. */
    fail: (id: string, message: string): boolean => {
      const record = expected.get(id);
      if (!record) return false;
      record.fail(message);
      expected.remove(id, record);
      return true;
    },
    failAll: (message: string) => {
      for (const record of expected.all()) record.fail(message);
      expected.dropAll();
    },
    /** Returns the function by which the runtime waits for the record. */
    expect: (id: string): CreateCall => {
      if (expected.get(id)) throw new Error("This call is already being created.");
      const record = new ExpectedRecord();
      // Once the call is gone, no code waits for this promise.
      record.id.catch(() => undefined);
      expected.add(id, record);
      return async (signal) => {
        const cancel = () => record.fail("Call creation cancelled.");
        if (signal.aborted) cancel();
        signal.addEventListener("abort", cancel);
        try {
          return await record.id;
        } finally {
          signal.removeEventListener("abort", cancel);
          expected.remove(id, record);
        }
      };
    },
  };
}
