import { cjk } from "@streamdown/cjk";
import { type ComponentProps, isValidElement, memo, type ReactNode, useEffect, useState } from "react";
import { type PluginConfig, type StreamdownProps, Streamdown, useIsCodeFenceIncomplete } from "streamdown";
import "streamdown/styles.css";
import { cn } from "../lib/parts/cn";
import { isTooDeep } from "../lib/text/formattable";
import { growingBlocks, hasLongPassage } from "../lib/text/markdown-blocks";
import { safeHref } from "../lib/text/safe-href";
import { CodeBlock, CodeBlockActions, CodeBlockCopyButton, CodeBlockHeader } from "./code-block";
import { Diagram } from "./diagram";

export interface MarkdownProps {
  /** Markdown, from any source. Nothing in it is fetched or run. */
  children: string;
  /** More is coming: open marks are closed, and new words fade in. */
  isStreaming?: boolean;
  /** Where links lead; without it only to pages of the web. */
  link?: (props: { href: string; children?: ReactNode }) => ReactNode;
  className?: string;
}

// Formulas can be drawn anywhere: over the question, for example, whether a change may be made.
const CONTAINED =
  "overflow-clip [overflow-clip-margin:4px] [&_.katex-display]:overflow-x-auto [&_.katex-display]:overflow-y-hidden";

const LOOK =
  "min-w-0 space-y-3 text-sm leading-relaxed wrap-anywhere [&_blockquote]:border-l-2 [&_blockquote]:pl-3 [&_blockquote]:text-muted-foreground [&_h1]:text-base [&_h1]:font-semibold [&_h2]:text-base [&_h2]:font-semibold [&_h3]:text-sm [&_h3]:font-semibold [&_h4]:text-sm [&_h4]:font-semibold [&_hr]:border-border [&_li]:my-0.5 [&_li]:py-0 [&_ol]:list-decimal [&_ol]:pl-5 [&_strong]:font-semibold [&_thead]:bg-transparent [&_ul]:list-disc [&_ul]:pl-5";

const APPEARS = { animation: "blurIn", duration: 250, easing: "ease-out" } as const;

const PLUGINS: PluginConfig = { cjk };
let withMath: PluginConfig | undefined;

/** Formulas are rare and their renderer is large: it comes with the first one, which is text until then. */
function usePlugins(text: string): PluginConfig {
  const [loaded, setLoaded] = useState(withMath);
  const isMissing = !loaded && text.includes("$$");
  useEffect(() => {
    if (!isMissing) return;
    import("../lib/text/markdown-math").then(
      ({ math }) => setLoaded((withMath ??= { cjk, math })),
      () => {},
    );
  }, [isMissing]);
  return loaded ?? PLUGINS;
}

/** Formatted text that may still grow. */
export const Markdown = memo(function Markdown({ children, isStreaming = false, link, className }: MarkdownProps) {
  const plugins = usePlugins(children);
  if (isTooDeep(children)) return <p className={cn(LOOK, "whitespace-pre-wrap", className)}>{children}</p>;
  return (
    <Streamdown
      plugins={plugins}
      mode={isStreaming ? "streaming" : "static"}
      isAnimating={isStreaming}
      animated={isStreaming && !hasLongPassage(children) && APPEARS}
      parseMarkdownIntoBlocksFn={growingBlocks}
      components={componentsFor(link)}
      className={cn(LOOK, CONTAINED, className)}
    >
      {children}
    </Streamdown>
  );
});

type Link = MarkdownProps["link"];
type Components = NonNullable<StreamdownProps["components"]>;

const made = new Map<Link, Components>();

/** The same object each time: the renderer keeps what it has drawn with it. */
function componentsFor(link: Link): Components {
  const known = made.get(link);
  if (known) return known;
  const components = { ...PARTS, a: anchor(link ?? WebLink) } as Components;
  made.set(link, components);
  return components;
}

const anchor = (Target: NonNullable<Link>) =>
  function Anchor({ href = "", children }: ComponentProps<"a">) {
    return <Target href={href}>{children}</Target>;
  };

const WebLink = ({ href, children }: { href: string; children?: ReactNode }) => (
  <a href={safeHref(href)} target="_blank" rel="noreferrer" className="underline underline-offset-2">
    {children}
  </a>
);

// A wide table scrolls: its words stay whole, and long texts keep a width that can be read.
const CELL = "min-w-20 max-w-72 border-b px-3 py-2 text-left align-top wrap-break-word first:pl-0 last:pr-0";

const PARTS = {
  // The address of a picture could carry what the text knows to a stranger's server.
  img: ({ alt }: ComponentProps<"img">) => <span className="text-muted-foreground">{alt || "Picture"}</span>,
  inlineCode: ({ children }: ComponentProps<"code">) => (
    <code className="font-mono font-medium text-foreground">{children}</code>
  ),
  code: FencedCode,
  table: ({ children }: ComponentProps<"table">) => (
    <div className="overflow-x-auto scroll-fade-x">
      <table className="w-max min-w-full border-collapse text-sm tabular-nums">{children}</table>
    </div>
  ),
  th: ({ children, style }: ComponentProps<"th">) => (
    <th className={cn(CELL, "text-xs font-medium text-muted-foreground")} style={style}>
      {children}
    </th>
  ),
  td: ({ children, style }: ComponentProps<"td">) => (
    <td className={CELL} style={style}>
      {children}
    </td>
  ),
};

/** What is marked as text are letters and the like, to be read as a whole. */
const WRAPPED = "[&_pre]:w-auto [&_pre]:whitespace-pre-wrap [&_pre]:wrap-anywhere";

function FencedCode({ className = "", children }: ComponentProps<"code">) {
  const isIncomplete = useIsCodeFenceIncomplete();
  const code = textOf(children).replace(/\n$/, "");
  const language = /language-([\w+#-]+)/.exec(className)?.[1] ?? "text";
  // Colouring it anew with every word would hold up the page.
  const block = (
    <CodeBlock
      code={code}
      language={isIncomplete ? "text" : language}
      className={cn(className.includes("language-text") && WRAPPED)}
    >
      <CodeBlockHeader>
        <span>{language}</span>
        <CodeBlockActions>
          <CodeBlockCopyButton size="icon-xs" aria-label="Copy code" />
        </CodeBlockActions>
      </CodeBlockHeader>
    </CodeBlock>
  );
  return language === "mermaid" && !isIncomplete ? <Diagram code={code}>{block}</Diagram> : block;
}

function textOf(node: ReactNode): string {
  if (typeof node === "string" || typeof node === "number") return String(node);
  if (Array.isArray(node)) return (node as ReactNode[]).map(textOf).join("");
  return isValidElement<{ children?: ReactNode }>(node) ? textOf(node.props.children) : "";
}
