/*
 * Shows the emoji picker: tabs or a search field on top, a grid of emoji sections below, and the
 * choice of skin tone under the system tab. Whether the query is undefined decides between tabs
 * and search; query, chosen tab and loaded collections are then turned into one list of sections
 * for the grid. A pick is noted as recently used first and handed to the caller after that. The
 * list of recent ones is read again after a pick, when its store reports a change, and when the
 * user's collections change.
 */
import { useAtomValue } from "jotai";
import { Search, Smile, Sticker } from "lucide-react";
import { useCallback, useEffect, useMemo, useState } from "react";
import { useEmojiCollections } from "../../providers/hooks/useEmojiCollections.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { type CatalogEmoji, searchNativeEmojis } from "../../services/emoji/emojiCatalog.ts";
import { type EmojiPack, emojiCollectionsAtom } from "../../services/emoji/emojiCollectionsAtom.ts";
import { recentEmojiStore } from "../../services/emoji/recentEmojiStore.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { emojiService } from "../../services/singletons.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { EmojiGrid, type EmojiSection } from "./EmojiGrid.tsx";
import { PickerSearchHeader, PickerTab, PickerTabs } from "./PickerHeader.tsx";
import { SkinToneSelect } from "./SkinToneSelect.tsx";
import "./EmojiPicker.css";

const MAX_RECENT = 24;
/**
 * Limits the native hits. The search in the user's own emojis is given no limit here.
 */
const MAX_FOUND = 80;
/**
 * These ids share one namespace with the ids of packs. EmojiPickerTabs writes both out as
 * literals, so a change here must be made there too.
 */
const [SYSTEM, STANDALONE] = ["system", "standalone"];

interface FoundEmojis {
  native: CatalogEmoji[];
  custom: EmojiInfo[];
}
/**
 * One shared object, so that setting it a second time is no change of state for React.
 */
const NOTHING_FOUND: FoundEmojis = { native: [], custom: [] };

/** What a query finds, once both answers are there. What was found before stays until then. */
function useEmojiSearch(query: string): FoundEmojis {
  const [found, setFound] = useState(NOTHING_FOUND);
  useEffect(() => {
    if (!query) return setFound(NOTHING_FOUND);
    // Each run of the effect has its own flag. When "smi" follows "sm", the cleanup clears the
    // flag of the first run, and a late answer for "sm" can't replace the one for "smi".
    let isWanted = true;
    // Without the catalogue one can still find one's own.
    const searches = [
      searchNativeEmojis(query, MAX_FOUND).catch(() => []),
      emojiService.searchEmojis(query),
    ] as const;
    Promise.all(searches).then(([native, custom]) => {
      if (isWanted) setFound({ native, custom });
    });
    return () => {
      isWanted = false;
    };
  }, [query]);
  // An emptied query gives nothing in this very render, without waiting for the effect to clear
  // the state.
  return query ? found : NOTHING_FOUND;
}

const readRecentEmojis = () => emojiService.getRecentEmojis(MAX_RECENT);

/** Those used most, without custom ones that the user has no more. */
function useRecentEmojis(): [emojis: (string | EmojiInfo)[], readAgain: () => void] {
  const [emojis, setEmojis] = useState(readRecentEmojis);
  const collections = useAtomValue(emojiCollectionsAtom);
  // Without dependencies it stays the same function. Otherwise the subscription below would be
  // dropped and made anew with each render.
  const readAgain = useCallback(() => setEmojis(readRecentEmojis()), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what belongs to the user changes with them
  useEffect(readAgain, [collections]);
  useEffect(() => recentEmojiStore.subscribe(readAgain), [readAgain]);
  return [emojis, readAgain];
}

interface EmojiPickerProps {
  onEmojiClick: (emoji: string | EmojiInfo) => void;
}

export function EmojiPicker({ onEmojiClick }: EmojiPickerProps) {
  const t = useMessages();
  const { nativeCategories, nativeLoading, isNativeMissing, standalone, packs } = useEmojiCollections();
  const [chosenTab, setTab] = useState(SYSTEM);
  /** None while the tabs show. */
  const [query, setQuery] = useState<string>();
  const [skinTone, setSkinTone] = useState(recentEmojiStore.getSkinTone);
  const [recent, readRecentAgain] = useRecentEmojis();
  const found = useEmojiSearch(query?.trim() ?? "");

  const pack = packs.find(({ id }) => id === chosenTab);
  const isStandalone = chosenTab === STANDALONE && standalone.length > 0;
  // A chosen pack can vanish, and so can the last standalone emoji; the system tab shows then.
  // chosenTab itself is left as it was, so the former tab is active again once its emojis are
  // back.
  const tab = isStandalone || pack ? chosenTab : SYSTEM;

  /** The characters belong in view, and are not there. */
  const isIncomplete = isNativeMissing && (query?.trim() || (query === undefined && tab === SYSTEM));

  // The first case that fits wins: a typed query, a search field that is open but blank, the
  // standalone emojis, a pack, and else the recent ones before the native categories. A query of
  // two spaces is blank and shows the recent ones. Sections without items are dropped, so the grid
  // may get an empty list.
  const sections = useMemo((): EmojiSection[] => {
    const used: EmojiSection = { id: "recent", label: t("Recently used"), type: "mixed", items: recent };
    const own: EmojiSection = { id: "own", label: t("My emojis"), type: "custom", items: standalone };
    const all = (): EmojiSection[] => {
      if (query?.trim()) {
        const label = t("Smileys & Emotion");
        return [
          { id: "found", label, type: "native", items: found.native },
          { ...own, items: found.custom },
        ];
      }
      if (query !== undefined) return [used];
      if (isStandalone) return [own];
      if (pack) return [{ id: pack.id, label: pack.title ?? "", type: "custom", items: pack.emojis }];
      const categories = nativeCategories.map(
        ({ id, labelKey, emojis }): EmojiSection => ({
          id,
          label: t(labelKey),
          type: "native",
          items: emojis,
        }),
      );
      return [used, ...categories];
    };
    return all().filter(({ items }) => items.length > 0);
  }, [t, query, found, recent, standalone, isStandalone, pack, nativeCategories]);

  const handlePick = useCallback(
    (emoji: string | EmojiInfo) => {
      // Noted before the caller hears of it, since the caller may close the picker on a pick.
      recentEmojiStore.add(emoji);
      readRecentAgain();
      onEmojiClick(emoji);
    },
    [onEmojiClick, readRecentAgain],
  );
  // The store keeps the tone for the next time, while the state passes it to the grid that is open
  // now.
  function handleSkinTone(tone: number) {
    recentEmojiStore.setSkinTone(tone);
    setSkinTone(tone);
  }

  return (
    <div className="emoji-picker">
      {query === undefined ? (
        <EmojiPickerTabs
          activeTabId={tab ?? ""}
          onChange={setTab}
          onSearchClick={() => setQuery("")}
          showStandalone={standalone.length > 0}
          packs={packs}
        />
      ) : (
        <PickerSearchHeader
          value={query}
          onChange={setQuery}
          placeholder={t("Search emojis")}
          autoFocus
          onBack={() => setQuery(undefined)}
        />
      )}
      {nativeLoading && sections.length === 0 ? (
        <p className="emoji-grid-empty">{t("Loading...")}</p>
      ) : (
        <EmojiGrid
          key={query === undefined ? tab : "search"}
          {...{ sections, skinTone }}
          onPick={handlePick}
          notice={isIncomplete ? t("Try again later or check your connection") : undefined}
        />
      )}
      {query === undefined && tab === SYSTEM && <SkinToneSelect value={skinTone} onChange={handleSkinTone} />}
    </div>
  );
}

interface EmojiPickerTabsProps {
  activeTabId: string;
  onChange: (tab: string) => void;
  onSearchClick: () => void;
  showStandalone: boolean;
  packs: EmojiPack[];
}

function EmojiPickerTabs({
  activeTabId,
  onChange,
  onSearchClick,
  showStandalone,
  packs,
}: EmojiPickerTabsProps) {
  const t = useMessages();
  // Gives a tab its title, its pressed state and its click from the id alone. A pack whose title
  // is missing or empty goes by its id.
  const createTab = (id: string, title: string) => ({
    title,
    isActive: activeTabId === id,
    onClick: () => onChange(id),
  });
  return (
    <PickerTabs>
      <PickerTab title={t("Search emojis")} onClick={onSearchClick}>
        <Search aria-hidden />
      </PickerTab>
      <PickerTab {...createTab("system", t("Smileys & Emotion"))}>
        <Smile aria-hidden />
      </PickerTab>
      {showStandalone && (
        <PickerTab {...createTab("standalone", t("My emojis"))}>
          <Sticker aria-hidden />
        </PickerTab>
      )}
      {packs.map(({ id, title, emojis: [first] }) => (
        <PickerTab key={id} {...createTab(id, title || id)}>
          {first ? <Emoji emoji={first} classNames={{ img: "picker-tab-emoji" }} /> : <Sticker aria-hidden />}
        </PickerTab>
      ))}
    </PickerTabs>
  );
}
