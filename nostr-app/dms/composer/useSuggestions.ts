import { type RefObject, useCallback, useEffect, useMemo, useState } from "react";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { clientService, emojiService } from "../../services/singletons.ts";
import { createEmoji, createMention } from "./editorContent.ts";
import { findTrigger, type Trigger } from "./messageText.ts";

const MAX_PEOPLE = 10;

interface Suggested {
  /** By npub. */
  people: Map<string, string>;
  emojis: EmojiInfo[];
}

const NOTHING: Suggested = { people: new Map(), emojis: [] };

/** The text before the cursor, when it stands in one. */
function getTextBefore(editor: Node | null): { node: Text; text: string } | null {
  const selection = getSelection();
  const node = selection?.focusNode;
  if (!selection?.isCollapsed || !(node instanceof Text) || !editor?.contains(node)) return null;
  return { node, text: node.data.slice(0, selection.focusOffset) };
}

/** People and emoji for what is being typed after "@" or ":". */
export function useSuggestions(editor: RefObject<HTMLElement | null>, onInsert: () => void) {
  const [trigger, setTrigger] = useState<Trigger | null>(null);
  const [found, setFound] = useState<Suggested & { for: Trigger | null }>({ ...NOTHING, for: null });
  const [dismissed, setDismissed] = useState<string>();

  const look = useCallback(() => {
    const before = getTextBefore(editor.current);
    const next = before && findTrigger(before.text);
    // What was dismissed is offered again once something else was typed.
    if (!next) setDismissed(undefined);
    setTrigger((last) =>
      last?.kind === next?.kind && last?.query === next?.query && last?.start === next?.start ? last : next,
    );
  }, [editor]);

  useEffect(() => {
    let isCurrent = true;
    async function search({ kind, query }: Trigger): Promise<Suggested> {
      if (kind === "emoji") return { ...NOTHING, emojis: await emojiService.searchEmojis(query) };
      if (!query) return NOTHING;
      const profiles = await clientService.searchProfilesFromLocal(query, MAX_PEOPLE);
      return { ...NOTHING, people: new Map(profiles.map(({ npub, username }) => [npub, username])) };
    }
    if (trigger) {
      search(trigger)
        .catch(() => NOTHING)
        .then((suggested) => isCurrent && setFound({ ...suggested, for: trigger }));
    }
    return () => {
      isCurrent = false;
    };
  }, [trigger]);

  /** Puts an element in the place of what was typed, and the cursor behind it. */
  function replaceTyped(element: HTMLElement, space: string): void {
    const before = getTextBefore(editor.current);
    const typed = before && findTrigger(before.text);
    if (!before || !typed) return;
    const range = document.createRange();
    range.setStart(before.node, typed.start);
    range.setEnd(before.node, before.text.length);
    range.deleteContents();
    const after = document.createTextNode(space);
    range.insertNode(after);
    range.insertNode(element);
    getSelection()?.collapse(after, space.length);
    setTrigger(null);
    // The next one who is named has nothing to do with these.
    setFound({ ...NOTHING, for: null });
    onInsert();
  }

  const isOpen = trigger !== null && dismissed !== `${trigger.kind} ${trigger.start}`;
  // What was found for the letters before stays until there is more.
  const shown = isOpen && found.for?.kind === trigger.kind ? found : NOTHING;
  // The same list as long as it holds the same: who was chosen in it stays so.
  const people = useMemo(() => [...shown.people.keys()], [shown.people]);
  return {
    people,
    emojis: shown.emojis,
    query: trigger?.query ?? "",
    look,
    close: () => trigger && setDismissed(`${trigger.kind} ${trigger.start}`),
    insertPerson: (npub: string) =>
      replaceTyped(createMention(npub, found.people.get(npub) ?? npub), "\u00a0"),
    insertEmoji: (emoji: EmojiInfo) => replaceTyped(createEmoji(emoji), " "),
  };
}
