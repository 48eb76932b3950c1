/*
 * Renders chat samples for the gallery: two live threads and two columns of fixed bubbles. Each
 * thread holds its messages and a word counter in its own state, and its three buttons are what
 * change them, by adding older entries in front, adding one entry at the end, or restarting the
 * counter. A timer then moves the counter on, and the streamed bubble is rebuilt from it on each
 * render. Message text and side are derived from the id alone, so ids may run below zero without
 * any stored history.
 */
import { Bubble, BubbleContent, BubbleGroup, BubbleReactions, type BubbleVariant } from "@velto/ui/components/bubble";
import { Button } from "@velto/ui/components/button";
import { Message, MessageContent, MessageFooter, MessageGroup, MessageHeader } from "@velto/ui/components/message";
import {
  MessageScroller,
  MessageScrollerButton,
  MessageScrollerContent,
  MessageScrollerItem,
  MessageScrollerProvider,
  type MessageScrollerProviderProps,
  MessageScrollerViewport,
} from "@velto/ui/components/message-scroller";
import { useInterval } from "@velto/ui/hooks/use-interval";
import { type ReactNode, useState } from "react";
import type { GallerySection } from "../section";

/**
 * Sets the order of the sample column. The element type rejects an unknown variant name, but a
 * variant added to the library does not appear here until it is listed.
 */
const VARIANTS: BubbleVariant[] = ["default", "secondary", "muted", "tinted", "outline", "destructive", "ghost"];

/**
 * The length is tied to the modulus 6 in the function below; adding or removing a line means
 * changing both sixes there.
 */
const LINES = [
  "Good morning, did the appraisal come back?",
  "It did, at $412,000. That keeps the loan at 80 %.",
  "Great. What do you still need from us?",
  "Your March pay stub, and the statement for the savings account. You can send both as photos.",
  "Will do tonight.",
  "Perfect, then I send the file to underwriting in the morning. They usually need two days.",
];

type Entry = { id: number; text: string; own: boolean };

/**
 * The remainder is taken twice because JavaScript keeps the sign of the left operand. For id -10,
 * -10 % 6 is -4, adding 6 gives 2, so the third line is used; for id 7 the index is 1. Math.abs
 * does the same job for the side: -1 % 2 is -1, which still counts as odd and therefore own.
 */
const entry = (id: number): Entry => ({ id, text: LINES[((id % 6) + 6) % 6]!, own: Math.abs(id % 2) === 1 });
/**
 * The text ends in a space, so the split leaves an empty last element. It takes one count of the
 * word counter and shows as a double space where the text starts over.
 */
const STREAM =
  "The borrowers qualify at 41.2 % with both incomes. Without the overtime it is 44.8 %, which the investor still takes with two months of reserves. ".split(
    " ",
  );

/**
 * The caller's settings are spread after autoScroll and the peek of 64, so a caller can override
 * both. Own messages have odd ids and serve as scroll anchors; the name header appears on ids
 * divisible by 4, which is every second incoming message.
 */
function Thread({ title, children, ...settings }: MessageScrollerProviderProps & { title: string }) {
  // Starts with ids 0 to 23. Loading earlier entries prepends the ten ids below the first, so -10
  // to -1 the first time, and a new message takes the last id plus one. Ids thus stay contiguous
  // and unique, as the keys and message ids require.
  const [entries, setEntries] = useState(() => Array.from({ length: 24 }, (_, at) => entry(at)));
  // Undefined means no answer was requested and hides the streamed item, while 0 already shows it
  // with an empty bubble.
  const [words, setWords] = useState<number>();
  const streaming = words !== undefined && words < 160;
  // Adds two words per tick, so 160 words take 80 ticks of 40 ms, about 3.2 seconds. Once the
  // count reaches 160, false replaces the delay and the finished text stays.
  useInterval(() => setWords((count = 0) => count + 2), streaming && 40);
  // The assertion holds because the list starts with 24 entries and is only ever extended.
  const last = entries.at(-1)!.id;
  return (
    <section aria-label={title} className="flex flex-col gap-2">
      <div className="flex h-110 w-96 flex-col overflow-hidden rounded-xl border bg-card">
        <MessageScrollerProvider autoScroll scrollPreviousItemPeek={64} {...settings}>
          <MessageScroller>
            <MessageScrollerViewport preserveScrollOnPrepend aria-label={title}>
              <MessageScrollerContent className="px-4 py-5" aria-busy={streaming}>
                {entries.map(({ id, text, own }) => (
                  <MessageScrollerItem key={id} messageId={String(id)} scrollAnchor={own}>
                    <Message align={own ? "end" : "start"}>
                      <MessageContent>
                        {!own && id % 4 === 0 && <MessageHeader>Dana Whitfield</MessageHeader>}
                        <Bubble variant={own ? "default" : "secondary"}>
                          <BubbleContent>{`${id}. ${text}`}</BubbleContent>
                          {id === last && <BubbleReactions>👍</BubbleReactions>}
                        </Bubble>
                      </MessageContent>
                    </Message>
                  </MessageScrollerItem>
                ))}
                {words !== undefined && (
                  <MessageScrollerItem messageId="stream">
                    <Message>
                      <MessageContent>
                        <Bubble variant="ghost">
                          <BubbleContent>
                            {Array.from({ length: words }, (_, at) => STREAM[at % STREAM.length]).join(" ")}
                          </BubbleContent>
                        </Bubble>
                      </MessageContent>
                    </Message>
                  </MessageScrollerItem>
                )}
              </MessageScrollerContent>
            </MessageScrollerViewport>
            <MessageScrollerButton />
          </MessageScroller>
        </MessageScrollerProvider>
      </div>
      <div className="flex gap-2">
        <Button
          size="sm"
          variant="outline"
          onClick={() =>
            setEntries([...Array.from({ length: 10 }, (_, at) => entry(entries[0]!.id - 10 + at)), ...entries])
          }
        >
          Load Earlier
        </Button>
        <Button size="sm" variant="outline" onClick={() => setEntries([...entries, entry(last + 1)])}>
          New Message
        </Button>
        <Button size="sm" variant="outline" onClick={() => setWords(0)}>
          Stream Answer
        </Button>
      </div>
      {children}
    </section>
  );
}

const Column = ({ children }: { children: ReactNode }) => <div className="flex w-80 flex-col gap-3">{children}</div>;

/**
 * The two threads share no state and differ in title and starting scroll position. The long
 * unbroken word in the last column shows how a bubble wraps text that has no spaces.
 */
function Conversation() {
  return (
    <div className="flex flex-wrap gap-8">
      <Thread title="Messages" defaultScrollPosition="end" />
      <Thread title="Agent" defaultScrollPosition="last-anchor" />
      <Column>
        {VARIANTS.map((variant) => (
          <Bubble key={variant} variant={variant}>
            <BubbleContent>{`Your rate is locked until May 14 (${variant}).`}</BubbleContent>
          </Bubble>
        ))}
        <Bubble variant="tinted" align="end">
          <BubbleContent render={<button type="button" aria-label="Open the loan" />}>Open the loan</BubbleContent>
        </Bubble>
      </Column>
      <Column>
        <MessageGroup>
          <Message>
            <MessageContent>
              <MessageHeader>Cole Whitfield</MessageHeader>
              <BubbleGroup className="gap-1">
                <Bubble variant="secondary">
                  <BubbleContent>We have the pay stub.</BubbleContent>
                </Bubble>
                <Bubble variant="secondary" className="mb-4">
                  <BubbleContent>
                    Averyveryverylongwordwithoutanybreakthatmustwrapsomewhereinsidethebubble
                  </BubbleContent>
                  <BubbleReactions>👍 2</BubbleReactions>
                </Bubble>
              </BubbleGroup>
            </MessageContent>
          </Message>
          <Message align="end">
            <MessageContent>
              <Bubble className="mt-4">
                <BubbleContent>Thank you both!</BubbleContent>
                <BubbleReactions side="top" align="start">
                  ❤️
                </BubbleReactions>
              </Bubble>
              <MessageFooter>Read</MessageFooter>
            </MessageContent>
          </Message>
        </MessageGroup>
      </Column>
    </div>
  );
}

export const section: GallerySection = { title: "Conversation", group: "Conversation", Component: Conversation };
