import { useEffect, useMemo, useState } from "react";
import { type CatalogueEmoji, loadEmojiCatalogue } from "../../lib/pictures/emoji-catalogue";
import { getEmojiSourceColor, getIconPickerColors } from "../../lib/pictures/icon-picker-colors";
import { Button } from "../button";
import { useIconPicker } from "./context";
import { PickerGrid, type PickerItem } from "./picker-grid";

type Catalogue = { state: "loading" } | { state: "failed" } | { state: "loaded"; emojis: CatalogueEmoji[] };

const LOADING: Catalogue = { state: "loading" };

export function EmojiPanel() {
  const { value, change } = useIconPicker();
  const [catalogue, setCatalogue] = useState<Catalogue>(LOADING);
  const [tries, setTries] = useState(0);

  useEffect(() => {
    let wanted = true;
    const show = (next: Catalogue) => wanted && setCatalogue(next);
    loadEmojiCatalogue().then(
      ({ emojis }) => show({ state: "loaded", emojis }),
      () => show({ state: "failed" }),
    );
    return () => {
      wanted = false;
    };
  }, [tries]);

  const { state } = catalogue;
  const items = useMemo(() => {
    if (catalogue.state !== "loaded") return [];
    return catalogue.emojis.map(({ emoji, label, tags, aliases = [] }): PickerItem => ({
      id: emoji,
      label,
      keywords: [...tags, ...aliases].join(" "),
      content: emoji,
    }));
  }, [catalogue]);

  if (state !== "loaded") {
    return (
      <div className="flex flex-1 flex-col items-center justify-center gap-3 text-muted-foreground">
        <output>{state === "loading" ? "Loading emojis…" : "Couldn’t load emojis."}</output>
        {state === "failed" && (
          <Button
            variant="outline"
            size="sm"
            onClick={() => {
              setCatalogue(LOADING);
              setTries(tries + 1);
            }}
          >
            Try Again
          </Button>
        )}
      </div>
    );
  }
  return (
    <PickerGrid
      kind="emojis"
      items={items}
      selected={value?.type === "emoji" ? value.emoji : undefined}
      onSelect={({ id, label }) => {
        const { backgroundColor } = getIconPickerColors(getEmojiSourceColor(id));
        change({ type: "emoji", emoji: id, label, backgroundColor }, true);
      }}
      footer={(item) => <EmojiDetails item={item} />}
    />
  );
}

function EmojiDetails({ item }: { item: PickerItem | undefined }) {
  if (!item) return "Choose an emoji";
  return (
    <>
      <span className="me-2 text-xl leading-none">{item.id}</span>
      {item.label}
    </>
  );
}
