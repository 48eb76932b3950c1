import {
  type ChangeEvent,
  type KeyboardEvent,
  type Ref,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { cn } from "../../lib/parts/cn";
import { typeInto } from "../../lib/input/type-into";
import { ComposerItem, ComposerList, ComposerPopup, ComposerStatus } from "../composer/composer-popup";
import { ComposerSuggestions, useComposerSuggestionsContext } from "../composer/suggestions";
import { BuildingBlocks16 } from "../icons/16px/building-blocks";
import { PromptInputTextarea } from "../prompt-input/prompt-input";
import type { TextareaProps } from "../textarea";
import { getSkillTokenParts, readableName, SkillLayer } from "./skill-layer";
import {
  chooseSuggestion,
  deleteWithSkills,
  type Edit,
  getActiveFragment,
  getSkillTokens,
  getSuggestionLabel,
  keepOutOfSkills,
  matchesQuery,
  type TokenFieldAction,
  type TokenFieldSkill,
  type TokenSuggestion,
} from "./token-text";

export type TokenFieldProps = TextareaProps & {
  /** Offered after "@". */
  actions?: readonly TokenFieldAction[];
  /** Offered after "/". */
  slashActions?: readonly TokenFieldAction[];
  /** Offered after "/", and drawn as badges where the text names them. */
  skills?: readonly TokenFieldSkill[];
  ref?: Ref<HTMLTextAreaElement>;
};

const NONE: readonly never[] = [];
const DISTANCE = 56;

const asActions = (prefix: string, actions: readonly TokenFieldAction[]): TokenSuggestion[] =>
  actions.map((action) => ({ key: `${prefix}:${action.id}`, kind: "action", action }));

interface Row {
  id: string;
  label: string;
  suggestion: TokenSuggestion;
}

/** A message's text in which skills are badges and actions are at hand. Stands inside a `PromptInput`. */
export function TokenField({
  actions = NONE,
  slashActions = NONE,
  skills = NONE,
  value,
  defaultValue = "",
  onKeyDown,
  onChange,
  onFocus,
  onScroll,
  onSelect,
  className,
  ref,
  ...props
}: TokenFieldProps) {
  const [own, setOwn] = useState(defaultValue);
  const text = value ?? own;
  const [caret, setCaret] = useState(text.length);
  const [isAsked, setIsAsked] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  const layer = useRef<HTMLDivElement>(null);

  const tokens = getSkillTokens(text, skills);
  const badges = getSkillTokenParts(text, tokens);
  const fragment = getActiveFragment(text, caret);
  const offered: TokenSuggestion[] = !fragment
    ? []
    : fragment.trigger === "@"
      ? asActions("mention", actions)
      : [
          ...asActions("slash", slashActions),
          ...skills.map((skill): TokenSuggestion => ({ key: `skill:${skill.name}`, kind: "skill", skill })),
        ];
  const isComplete = tokens.some(({ start, end }) => start === fragment?.start && end === fragment.end);
  const open = isAsked && fragment !== undefined && offered.length > 0 && !isComplete;
  const rows: Row[] = offered
    .filter((suggestion) => fragment && matchesQuery(suggestion, fragment.query))
    .map((suggestion) => ({ id: suggestion.key, label: getSuggestionLabel(suggestion), suggestion }));

  // A form's reset reaches the element, not what is drawn from here.
  useEffect(() => {
    const form = field.current?.form;
    const follow = () => setOwn(defaultValue);
    form?.addEventListener("reset", follow);
    return () => form?.removeEventListener("reset", follow);
  }, [defaultValue]);
  const follow = () => {
    if (layer.current && field.current) layer.current.scrollTop = field.current.scrollTop;
  };
  useLayoutEffect(follow);

  const write = ({ text: next, caret: place }: Edit) => {
    const area = field.current;
    if (!area) return;
    if (next !== area.value) typeInto(area, next);
    area.focus();
    area.setSelectionRange(place, place);
    setCaret(place);
    setIsAsked(false);
  };
  const choose = ({ suggestion }: Row) => {
    if (!fragment) return;
    write(chooseSuggestion(text, fragment, suggestion));
    if (suggestion.kind === "action") suggestion.action.onSelect();
  };
  const settle = (area: HTMLTextAreaElement) => {
    const { selectionStart: start, selectionEnd: end, selectionDirection } = area;
    const [from, to] = keepOutOfSkills(start, end, tokens);
    if (from !== start || to !== end) area.setSelectionRange(from, to, selectionDirection);
    setCaret(from);
    setIsAsked(true);
  };

  const handleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    onKeyDown?.(event);
    const { key, shiftKey, currentTarget: area, nativeEvent } = event;
    if (event.defaultPrevented || nativeEvent.isComposing) return;
    const { selectionStart: start, selectionEnd: end } = area;
    const change = (edit: Edit | undefined) => {
      if (!edit) return;
      event.preventDefault();
      write(edit);
    };
    if (key === "ArrowLeft" && !shiftKey && start === end) {
      const token = tokens.find((each) => each.start < start && start <= each.end);
      change(token && { text, caret: token.start });
    } else if (key === "ArrowRight" && !shiftKey && start === end) {
      const token = tokens.find((each) => each.start <= start && start < each.end);
      change(token && { text, caret: token.end });
    } else if (key === "Backspace" || key === "Delete") change(deleteWithSkills(text, [start, end], key, tokens));
  };

  return (
    <ComposerSuggestions
      enabled
      items={rows}
      open={open}
      onOpenChange={(next) => !next && setIsAsked(false)}
      onItemSelect={choose}
    >
      <div className={cn("relative w-full", className)}>
        <Area
          {...props}
          ref={(area) => {
            field.current = area;
            if (typeof ref === "function") return ref(area);
            if (ref) ref.current = area;
          }}
          value={text}
          style={badges && { color: "transparent", caretColor: "var(--foreground)" }}
          onKeyDown={handleKey}
          onChange={(event: ChangeEvent<HTMLTextAreaElement>) => {
            setOwn(event.target.value);
            setCaret(event.target.selectionStart);
            setIsAsked(true);
            onChange?.(event);
          }}
          onFocus={(event) => {
            settle(event.currentTarget);
            onFocus?.(event);
          }}
          onSelect={(event: SyntheticEvent<HTMLTextAreaElement>) => {
            settle(event.currentTarget);
            onSelect?.(event);
          }}
          onScroll={(event) => {
            follow();
            onScroll?.(event);
          }}
        />
        {badges && <SkillLayer ref={layer}>{badges}</SkillLayer>}
      </div>
      <ComposerPopup anchor={field} sideOffset={DISTANCE}>
        {rows.length === 0 && (
          <ComposerStatus>No matching {fragment?.trigger === "@" ? "actions" : "commands"}</ComposerStatus>
        )}
        <ComposerList>{(row: Row) => <SuggestionRow key={row.id} row={row} />}</ComposerList>
      </ComposerPopup>
    </ComposerSuggestions>
  );
}

/** The text area under the keys of the suggestions. */
function Area({ onKeyDown, ...props }: TextareaProps) {
  const suggestions = useComposerSuggestionsContext()!;
  const { onKeyDown: choose, ...described } = suggestions.inputProps;
  return (
    <PromptInputTextarea
      {...described}
      {...props}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        if (event.key === "Tab" && !event.shiftKey) suggestions.selectHighlighted(event);
        // Without a match Enter sends the message.
        if (event.key !== "Enter" || suggestions.highlightedId !== undefined) choose(event);
      }}
    />
  );
}

function SuggestionRow({ row }: { row: Row }) {
  const { suggestion } = row;
  const { icon, description } = suggestion.kind === "action" ? suggestion.action : suggestion.skill;
  const sign = suggestion.key.startsWith("mention:") ? "@" : "/";
  return (
    <ComposerItem value={row}>
      {icon ??
        (suggestion.kind === "skill" ? (
          <BuildingBlocks16 />
        ) : (
          <span className="grid size-4 place-items-center rounded-sm bg-muted text-xs">{sign}</span>
        ))}
      <span className="truncate">{readableName(row.label)}</span>
      {description && <span className="truncate text-muted-foreground">{description}</span>}
    </ComposerItem>
  );
}
