import type { ElementContent, Root, RootContent } from "hast";
import { type Components, toJsxRuntime } from "hast-util-to-jsx-runtime";
import { memo, type ReactNode, useMemo } from "react";
import { Fragment, jsx, jsxs } from "react/jsx-runtime";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { useShownSlices } from "../content/useShownSlices.ts";
import { SLICE_LENGTH } from "../tokens/sliceNodes.ts";
import { getMarkdownTree, loadMarkdownTree } from "./markdownTrees.ts";
import "./MarkdownDocument.css";

/** Groups the blocks of a text so that each group is about as long as one drawing may be. */
function sliceBlocks({ children }: Root): RootContent[][] {
  const slices: RootContent[][] = [[]];
  let sliceStart = 0;
  for (const block of children) {
    const end = block.position?.end.offset ?? sliceStart;
    const slice = slices.at(-1);
    if (slice && (slice.length === 0 || end - sliceStart <= SLICE_LENGTH)) slice.push(block);
    else {
      slices.push([block]);
      sliceStart = block.position?.start.offset ?? sliceStart;
    }
  }
  return slices;
}

function useMarkdownTree(text: string, hasContentTokens: boolean) {
  const known = useMemo(() => getMarkdownTree(text, { hasContentTokens }), [text, hasContentTokens]);
  const { value: loaded } = useLookup(
    known === undefined ? text : undefined,
    (wanted) => loadMarkdownTree(wanted, { hasContentTokens }),
    () => true,
  );
  return known === undefined ? loaded : known;
}

interface MarkdownDocumentProps {
  text: string;
  /** By the names of elements, "nostr", "hashtag", "emoji" and "invoice" among them; the same object at each drawing. */
  components: Partial<Components>;
  hasContentTokens?: boolean;
}

/** A Markdown text. What can't be drawn in time is shown as it was written. */
export function MarkdownDocument({ text, components, hasContentTokens = false }: MarkdownDocumentProps) {
  const tree = useMarkdownTree(text, hasContentTokens);
  const slices = useMemo(() => tree && sliceBlocks(tree), [tree]);
  if (!slices) return <PlainText text={text} />;
  return <Blocks slices={slices} components={components} />;
}

function PlainText({ text }: { text: string }) {
  const count = Math.ceil(text.length / SLICE_LENGTH);
  const { shownCount, endsInDots } = useShownSlices(count);
  return (
    <div className="markdown-plain">
      {text.slice(0, shownCount * SLICE_LENGTH)}
      {endsInDots && "..."}
    </div>
  );
}

interface BlocksProps {
  slices: RootContent[][];
  components: Partial<Components>;
}

function Blocks({ slices, components }: BlocksProps) {
  const { shownCount, endsInDots } = useShownSlices(slices.length);
  return (
    <div className="markdown">
      {slices.slice(0, shownCount).map((blocks, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the slices of one text never change places
        <BlockSlice key={index} blocks={blocks} components={components} />
      ))}
      {endsInDots && <div>...</div>}
    </div>
  );
}

/** Blocks may hold cards of notes, which can't stand in a paragraph of the page's own. */
const Paragraph = ({ children }: { children?: ReactNode }) => (
  <div className="markdown-paragraph">{children}</div>
);

/** A table wider than the text scrolls by itself. */
const Table = ({ children }: { children?: ReactNode }) => (
  <div className="markdown-table">
    <table>{children}</table>
  </div>
);

const isDrawn = (block: RootContent): block is ElementContent => block.type !== "doctype";

const BlockSlice = memo(function BlockSlice({
  blocks,
  components,
}: Omit<BlocksProps, "slices"> & { blocks: RootContent[] }) {
  const root: Root = { type: "root", children: blocks.filter(isDrawn) };
  return toJsxRuntime(root, {
    Fragment,
    jsx,
    jsxs,
    components: { p: Paragraph, table: Table, ...components },
    ignoreInvalidStyle: true,
  });
});
