import { Mention, type MentionNodeAttrs } from "@tiptap/extension-mention";
import { PluginKey } from "@tiptap/pm/state";
import { type NodeViewProps, NodeViewWrapper, ReactNodeViewRenderer } from "@tiptap/react";
import type { SuggestionOptions } from "@tiptap/suggestion";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { formatUserId } from "../../services/events/userIds.ts";
import { clientService } from "../../services/singletons.ts";
import { EmojifiedText } from "../../ui/emoji/EmojifiedText.tsx";
import { findNameMatch } from "./findNameMatch.ts";
import { MentionList } from "./MentionList.tsx";
import { createSuggestionPopup } from "./suggestionPopup.ts";
import "./editorNodes.css";

const MAX_SUGGESTIONS = 20;
/** Japanese keyboards write the wide one. */
const SIGNS = ["@", "＠"];
const pluginKey = new PluginKey("mentionSuggestion");

const findPeople = (query: string) => clientService.searchNpubsFromLocal(query, MAX_SUGGESTIONS);

/** People who are named while typing "@". */
export const mentionSuggestion: Omit<SuggestionOptions<string, MentionNodeAttrs>, "editor"> = {
  pluginKey,
  findSuggestionMatch(trigger) {
    const matches = SIGNS.map((char) => findNameMatch({ ...trigger, char, allowToIncludeChar: true }));
    return matches.find((match) => match) ?? null;
  },
  items: ({ query }) => findPeople(query),
  // On a new device names come for a while after the first notes.
  ...createSuggestionPopup(MentionList, pluginKey, findPeople),
};

function MentionNodeView({ node, selected }: NodeViewProps) {
  const npub = String(node.attrs.id);
  const { profile } = useFetchProfile(npub);
  return (
    <NodeViewWrapper as="span" className="mention-node" data-selected={selected || undefined}>
      {profile ? (
        <EmojifiedText text={`@${profile.username}`} emojis={profile.emojis} />
      ) : (
        `@${formatUserId(npub)}`
      )}
    </NodeViewWrapper>
  );
}

/** Somebody's name in the text. */
export const mentionExtension = Mention.extend({
  selectable: true,
  addNodeView: () => ReactNodeViewRenderer(MentionNodeView, { as: "span" }),
});
