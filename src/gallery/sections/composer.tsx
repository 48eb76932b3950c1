import { Button } from "@velto/ui/components/button";
import { Composer } from "@velto/ui/components/composer/composer";
import { ComposerActionGroup, ComposerActions, ComposerSubmit } from "@velto/ui/components/composer/composer-actions";
import { ComposerInput } from "@velto/ui/components/composer/composer-input";
import {
  ComposerItem,
  ComposerList,
  ComposerPopup,
  ComposerStatus,
} from "@velto/ui/components/composer/composer-popup";
import { ComposerToken } from "@velto/ui/components/composer/composer-token";
import { useComposerEditorContext } from "@velto/ui/composer/context";
import type { ComposerItem as Item } from "@velto/ui/composer/query";
import { type ComposerValue, emptyValue, getComposerText } from "@velto/ui/composer/value";
import { ArrowUp16 } from "@velto/ui/components/icons/16px/arrow-up";
import { Buildings16 } from "@velto/ui/components/icons/16px/buildings";
import { PersonTwo16 } from "@velto/ui/components/icons/16px/person-two";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { useEffect, useState } from "react";
import type { GallerySection } from "../section";

interface Found extends Item {
  description: string;
}

const RECORDS: readonly Found[] = [
  { id: "LAK-018", label: "Dana Whitfield", kind: "loan", description: "LAK-018 · Purchase" },
  { id: "LAK-030", label: "Camila Ortúzar", kind: "loan", description: "LAK-030 · Refinance" },
  { id: "LAK-001", label: "Marcus Bellweather", kind: "loan", description: "LAK-001 · Purchase" },
  { id: "m1", label: "Nora Castellan", kind: "member", description: "Administrator" },
  { id: "m2", label: "Caleb Ostrander", kind: "member", description: "Loan Officer" },
  { id: "m3", label: "Hannah Brightwater", kind: "member", description: "Away", disabled: true },
];
const ACTIONS: readonly Found[] = [
  { id: "clear", label: "clear", type: "action", description: "Empties the message" },
  { id: "rates", label: "rates", type: "action", description: "Asks for today's rates" },
];

const folded = (text: string) => text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();

/** Answers after a while, the shorter the text the later, as a busy backend does. */
function useSearch() {
  const [text, setText] = useState<string | null>(null);
  const [found, setFound] = useState<{ itemsFor: string; items: readonly Found[] }>({ itemsFor: "", items: RECORDS });
  useEffect(() => {
    if (text === null) return;
    const answer = () =>
      setFound({ itemsFor: text, items: RECORDS.filter(({ label }) => folded(label).includes(folded(text))) });
    const timer = setTimeout(answer, Math.max(50, 500 - 150 * text.length));
    return () => clearTimeout(timer);
  }, [text]);
  const isLoading = text !== null && text !== found.itemsFor;
  return {
    setText,
    isLoading,
    trigger: { character: "@", filter: null, ...found, status: isLoading ? "loading" : "ready" } as const,
  };
}

const iconOf = (kind?: string) => (kind === "loan" ? <Buildings16 /> : <PersonTwo16 />);

function MentionButton() {
  const editor = useComposerEditorContext();
  return (
    <Button variant="ghost" size="icon-sm" aria-label="Mention" onClick={() => editor?.insertTrigger("@")}>
      <Plus />
    </Button>
  );
}

function Message({ layout, chips = false }: { layout: "stacked" | "adaptive"; chips?: boolean }) {
  const [value, setValue] = useState<ComposerValue>(emptyValue);
  const [sent, setSent] = useState<string[]>([]);
  const search = useSearch();
  return (
    <div className="grid gap-2">
      <Composer
        layout={layout}
        value={value}
        onValueChange={setValue}
        triggers={[search.trigger, { character: "/", items: ACTIONS }]}
        onQueryChange={(query) => search.setText(query?.character === "@" ? query.text : null)}
        onAction={({ id }) => id === "clear" && setValue(emptyValue)}
        onSubmit={(message) => {
          setSent([...sent, getComposerText(message)]);
          setValue(emptyValue);
        }}
      >
        <ComposerInput
          aria-label={`Message, ${layout}`}
          autoFocus={layout === "stacked"}
          placeholder="Ask about a loan, @ for people and loans, / for actions"
          {...(chips && {
            renderToken: (token) => <ComposerToken token={token} variant="chip" icon={iconOf(token.kind)} />,
          })}
        />
        <ComposerPopup side="bottom">
          <ComposerStatus>{search.isLoading && "Searching…"}</ComposerStatus>
          <ComposerList>
            {(item: Found) => (
              <ComposerItem key={item.id} value={item}>
                {item.type !== "action" && iconOf(item.kind)}
                <span className="truncate">{item.label}</span>
                <span className="truncate text-muted-foreground">{item.description}</span>
              </ComposerItem>
            )}
          </ComposerList>
        </ComposerPopup>
        <ComposerActions>
          <ComposerActionGroup>
            <MentionButton />
          </ComposerActionGroup>
          <ComposerActionGroup align="end">
            <ComposerSubmit render={<Button size="icon-sm" aria-label="Send" />}>
              <ArrowUp16 />
            </ComposerSubmit>
          </ComposerActionGroup>
        </ComposerActions>
      </Composer>
      {sent.map((text, index) => (
        <p key={index} className="whitespace-pre-wrap text-muted-foreground">
          {text}
        </p>
      ))}
    </div>
  );
}

function ComposerSection() {
  return (
    <div className="grid max-w-xl gap-8">
      <Message layout="stacked" chips />
      <Message layout="adaptive" />
      <Composer disabled defaultValue={[{ type: "text", text: "Disabled" }]}>
        <ComposerInput aria-label="Disabled message" />
      </Composer>
      <Composer defaultValue={[{ type: "text", text: "A plain text area" }]}>
        <ComposerInput aria-label="Plain message" autoFocus={false} render={<textarea />} />
      </Composer>
    </div>
  );
}

export const section: GallerySection = { title: "Composer", group: "Conversation", Component: ComposerSection };
