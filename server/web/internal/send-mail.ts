import { LONGEST } from "@velto/definitions/limits";
import type { DatabaseSyncInstance } from "@photostructure/sqlite";
import type { Context } from "hono";
import { z } from "zod";
import { outsideTransactions } from "../database";
import { concernOf, isFinal, type Letter, type Mail, type MailFault } from "../mail";
import { openSentMail } from "../sent-mail";

const schema = z.object({
  messageId: z.string().regex(/^[\w.-]{1,200}$/),
  /** The same letter is recognised by it under another id. */
  sentAs: z
    .string()
    .regex(/^[\w.-]{1,200}$/)
    .optional(),
  /** The time since when it may have left without the backend's knowledge. */
  maybeSince: z.number().optional(),
  to: z.email(),
  senderName: z.string().max(LONGEST.mailSubject).optional(),
  subject: z.string().max(LONGEST.mailSubject),
  text: z.string().max(LONGEST.mailText),
  html: z.string().max(LONGEST.mailHtml).optional(),
  replyTo: z.email().optional(),
  calendar: z.string().max(LONGEST.mailText).optional(),
  unsubscribeUrl: z.url().optional(),
  mustLeave: z.boolean().optional(),
});

const DOUBTFUL = { error: "The letter may have left already." };

/** The backend repeats a letter until it is told that it has left, or that this can't be known. */
export function sendMail(database: DatabaseSyncInstance, mail: Mail) {
  const sent = openSentMail(database);
  /** Letters that are being sent, and those whose sending isn't noted yet. */
  const leaving = new Map<string, Promise<void>>();
  const note = async (write: () => void): Promise<boolean> => {
    try {
      await outsideTransactions(database);
      write();
      return true;
    } catch (error) {
      // The disk may be full. If this were reported as a failure, the backend would send the letter again and again.
      console.error("What becomes of a letter couldn't be noted:", (error as Error).message);
      return false;
    }
  };
  const send = async (id: string, letter: Letter) => {
    await note(() => sent.begin(id));
    try {
      await mail(letter);
    } catch (error) {
      const fault = error as MailFault;
      console.error(`A letter couldn't be sent (${concernOf(fault)}):`, fault.code ?? "", fault.responseCode ?? "");
      if (!fault.isDoubtful) await note(() => sent.end(id, false));
      leaving.delete(id);
      throw error;
    }
    if (await note(() => sent.end(id, true))) leaving.delete(id);
  };
  return async (context: Context) => {
    const letter = schema.safeParse(await context.req.json().catch(() => null));
    if (!letter.success) return context.json({ error: "Invalid letter." }, 400);
    const { messageId, sentAs: id = messageId, maybeSince = Infinity } = letter.data;
    if (sent.has(id)) return context.json({});
    const isDoubtful = sent.wasBegun(id) || !sent.isCompleteSince(maybeSince);
    if (isDoubtful && !leaving.has(id)) return context.json(DOUBTFUL, 409);
    const sending = leaving.get(id) ?? send(id, letter.data);
    leaving.set(id, sending);
    try {
      await sending;
    } catch (error) {
      const fault = error as MailFault;
      if (fault.isDoubtful) return context.json(DOUBTFUL, 409);
      return context.json({ error: "The letter couldn't be sent." }, isFinal(fault) ? 422 : 502);
    }
    return context.json({});
  };
}
