import { mergeAttributes, Node } from "@tiptap/core";
import { Plugin, PluginKey } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import { type NodeViewProps, NodeViewWrapper, ReactNodeViewRenderer } from "@tiptap/react";
import { Suggestion, type SuggestionOptions } from "@tiptap/suggestion";
import { useState } from "react";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { emojiService } from "../../services/singletons.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { type EmojiNodeAttributes, EmojiSuggestionList } from "./EmojiSuggestionList.tsx";
import { findNameMatch } from "./findNameMatch.ts";
import { createSuggestionPopup } from "./suggestionPopup.ts";
import "./editorNodes.css";

type EmojiSuggestion = Omit<SuggestionOptions<EmojiInfo, EmojiNodeAttributes>, "editor">;

const pluginKey = new PluginKey("emojiSuggestion");

/** The user's custom emoji while typing ":". */
export const emojiSuggestion: EmojiSuggestion = {
  char: ":",
  pluginKey,
  findSuggestionMatch: findNameMatch,
  items: ({ query }) => emojiService.searchEmojis(query),
  command: ({ editor, range, props }) => {
    const emoji = { type: "emoji", attrs: props };
    editor
      .chain()
      .focus()
      .insertContentAt(range, [emoji, { type: "text", text: " " }])
      .run();
  },
  ...createSuggestionPopup(EmojiSuggestionList, pluginKey),
};

function findEmoji(id: string): EmojiInfo | undefined {
  const emoji = emojiService.getEmojiById(id);
  // Whatever becomes of the user's list meanwhile, the text can still be sent with this emoji.
  if (emoji) emojiService.registerExternalEmoji(emoji);
  return emoji;
}

function CustomEmojiNodeView({ node }: NodeViewProps) {
  const [emoji] = useState(() => findEmoji(String(node.attrs.name)));
  return (
    <NodeViewWrapper as="span" className="emoji-node">
      {emoji && <Emoji emoji={emoji} classNames={{ text: "emoji-node-text" }} />}
    </NodeViewWrapper>
  );
}

/** Marks the emoji that a selection covers: the browser doesn't. */
const selectionPlugin = new Plugin({
  key: new PluginKey("emojiSelection"),
  props: {
    decorations({ doc, selection: { from, to, empty } }) {
      if (empty) return null;
      const marks: Decoration[] = [];
      doc.nodesBetween(from, to, (node, position) => {
        if (node.type.name !== "emoji") return;
        marks.push(Decoration.node(position, position + node.nodeSize, { class: "emoji-selected" }));
      });
      return DecorationSet.create(doc, marks);
    },
  },
});

/** A custom emoji in the text; the node's `name` is the emoji's id. */
export const customEmojiExtension = Node.create<{ suggestion: EmojiSuggestion }>({
  name: "emoji",
  group: "inline",
  inline: true,
  atom: true,
  selectable: true,
  addOptions: () => ({ suggestion: emojiSuggestion }),
  addAttributes: () => ({
    name: {
      default: null,
      parseHTML: (element: HTMLElement) => element.getAttribute("data-name"),
      renderHTML: ({ name }: { name?: string }) => ({ "data-name": name }),
    },
  }),
  parseHTML: () => [{ tag: 'span[data-type="emoji"]' }],
  renderHTML: ({ HTMLAttributes, node }) => [
    "span",
    mergeAttributes(HTMLAttributes, { "data-type": "emoji" }),
    `:${node.attrs.name}:`,
  ],
  renderText: ({ node }) => `:${node.attrs.name}:`,
  addNodeView: () => ReactNodeViewRenderer(CustomEmojiNodeView, { as: "span" }),
  addProseMirrorPlugins() {
    return [Suggestion({ editor: this.editor, ...this.options.suggestion }), selectionPlugin];
  },
});
