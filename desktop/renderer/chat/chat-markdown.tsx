import { type ComponentProps, isValidElement, memo, type ReactNode } from "react";
import Markdown, { type Components } from "react-markdown";
import remarkGfm from "remark-gfm";
import { CopyButton } from "../controls/copy-button.tsx";
import { isDrawable } from "./is-drawable.ts";
import { markdownBlocks } from "./markdown-blocks.ts";
import { PlainOnFailure } from "./plain-on-failure.tsx";
import "./chat-markdown.css";

const PLUGINS = [remarkGfm];

/** An agent's text is not trusted: nothing in it can be followed, loaded or run. */
const COMPONENTS = {
  a: ({ children, href }) => (
    <span className="chat-link" title={href}>
      {children}
    </span>
  ),
  img: ({ alt }) => <span className="chat-image-note">{alt ? `[image omitted: ${alt}]` : "[image omitted]"}</span>,
  pre: ({ children }) => (
    <div className="chat-code">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: long lines scroll by keyboard too. */}
      <pre tabIndex={0}>{children}</pre>
      <CopyButton text={textOf(children)} className="chat-code__copy" />
    </div>
  ),
  table: ({ children }) => (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a wide table scrolls by keyboard too.
    <div className="chat-table" tabIndex={0}>
      <table>{children}</table>
    </div>
  ),
} satisfies Components;

/** No agent says that much: it is what some program printed. */
const MOST_LENGTH = 500_000;

export function ChatMarkdown({ text }: { text: string }) {
  const blocks = text.length > MOST_LENGTH ? [text] : markdownBlocks(text);
  return (
    <div className="chat-markdown" data-selectable="">
      {blocks.map((block, position) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only added at the end.
        <Block key={position} text={block} />
      ))}
    </div>
  );
}

const Block = memo(function Block({ text }: { text: string }) {
  const plain = COMPONENTS.pre({ children: text });
  if (!isDrawable(text)) return plain;
  return (
    <PlainOnFailure plain={plain}>
      <Markdown remarkPlugins={PLUGINS} components={COMPONENTS}>
        {text}
      </Markdown>
    </PlainOnFailure>
  );
});

function textOf(node: ReactNode): string {
  if (Array.isArray(node)) return node.map(textOf).join("");
  if (isValidElement<ComponentProps<"code">>(node)) return textOf(node.props.children);
  return typeof node === "string" ? node : "";
}
