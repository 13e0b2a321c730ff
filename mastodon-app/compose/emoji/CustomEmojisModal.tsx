/*
 * Lets the user pick a custom emoji in a sheet, either from sections or from search matches. The
 * emoji of the instance are loaded once the sheet is mounted; until they arrive there is neither a
 * search field nor a section. A query with more than spaces replaces the sections with its
 * matches, and emptying it brings them back. Both views lead to the same select function, which
 * hands over the shortcode, closes the sheet and then notes the choice for the recent ones. The
 * picture size is kept in local storage across openings.
 */
import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { getNumberFormat } from "../../core/kit/numbers.ts";
import { CustomEmoji as EmojiPicture } from "../../core/kit/people/CustomEmoji.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { store } from "../../core/storage/store.ts";
import { toComparable } from "../../core/util/typedText.ts";
import { type CustomEmoji, type CustomEmojis, getCustomEmojis } from "./customEmojis.ts";
import { getRecentEmojis, noteRecentEmoji } from "./recentEmojis.ts";
import "./CustomEmojisModal.css";

/**
 * How many emoji a section shows at first, and how many each press of its button adds.
 */
const STEP = 100;
const MOST_FOUND = 100;
const SIZE_KEY = "composer-customEmojiSize";
/**
 * A button closer than this to a side of the sheet gets its name aligned to that side.
 */
const EDGE_PX = 88;

export interface CustomEmojisModalProps {
  instance: string;
  onClose: () => void;
  /** Gets the shortcode as it stands in a text. */
  onSelect: (text: string) => void;
  /**
   * Fills the search field at the start; a later change of this prop has no effect.
   */
  defaultSearchTerm?: string;
}

/**
 * The zoom of the pictures, from 1 to 2, read from storage once per mount.
 */
function useSize() {
  const [size, setSize] = useState(() => {
    // A missing or unreadable value turns into 0 or NaN, which both fail the range check and give
    // 1.
    const stored = Number(store.local.get(SIZE_KEY));
    return stored >= 1 && stored <= 2 ? stored : 1;
  });
  function change(by: number) {
    // With steps of 0.5 the sizes are 1, 1.5 and 2; the clamp holds them there, as 2 + 0.5 stays
    // 2.
    const next = Math.min(2, Math.max(1, size + by));
    // The default is stored as no entry at all.
    if (next === 1) store.local.del(SIZE_KEY);
    else store.local.set(SIZE_KEY, String(next));
    setSize(next);
  }
  return { size, change };
}

/**
 * Groups the emoji under titles: recent ones, those without a category, then the categories in the
 * order in which the list first names them. The Map keeps that order.
 */
function listSections({ list }: CustomEmojis, recent: readonly CustomEmoji[]): [string, CustomEmoji[]][] {
  // Recent emoji that the server no longer offers are left out, since their shortcode would stay
  // plain text in a post.
  const codes = new Set(list.map(({ shortcode }) => shortcode));
  const sections = new Map<string, CustomEmoji[]>([
    [t("Recently used"), recent.filter(({ shortcode }) => codes.has(shortcode))],
    [t("Others"), list.filter(({ category }) => !category)],
  ]);
  for (const emoji of list) {
    if (!emoji.category) continue;
    // A category titled like one of the two sections above joins it instead of replacing it.
    // Pushing is harmless there, as filter has made new arrays.
    const section = sections.get(emoji.category) ?? [];
    sections.set(emoji.category, section);
    section.push(emoji);
  }
  // Empty sections go, such as the recent ones before a first choice.
  return [...sections].filter(([, emojis]) => emojis.length > 0);
}

interface EmojiButtonProps {
  emoji: CustomEmoji;
  /**
   * With it the shortcode is written beside the picture; without it the name goes into a data
   * attribute, and the edge is measured on hover and focus.
   */
  hasName?: boolean;
  onSelect: (emoji: CustomEmoji) => void;
}

/** Marks buttons near an edge, whose name would be cut off there. */
function markEdge({ currentTarget }: { currentTarget: HTMLElement }) {
  const area = currentTarget.closest(".sheet-body")?.getBoundingClientRect();
  if (!area) return;
  const { left, right } = currentTarget.getBoundingClientRect();
  // The empty string removes a mark from an earlier measurement, which may no longer hold after a
  // resize or zoom.
  currentTarget.dataset.edge =
    left - area.left < EDGE_PX ? "left" : area.right - right < EDGE_PX ? "right" : "";
}

const EmojiButton = ({ emoji, hasName, onSelect }: EmojiButtonProps) => (
  <button
    type="button"
    class="emoji-button"
    data-name={hasName ? undefined : emoji.shortcode}
    onPointerEnter={hasName ? undefined : markEdge}
    onFocus={hasName ? undefined : markEdge}
    onClick={() => onSelect(emoji)}
  >
    <EmojiPicture alt={emoji.shortcode} url={emoji.url} staticUrl={emoji.staticUrl} />
    {hasName && <code>{emoji.shortcode}</code>}
  </button>
);

function Section({
  title,
  emojis,
  onSelect,
}: { title: string; emojis: CustomEmoji[] } & Pick<EmojiButtonProps, "onSelect">) {
  // Of 250 emoji, 100 show and 150 remain; two presses raise the count to 300, the rest falls to
  // -50 and the button goes. A search unmounts the section, so it starts at 100 again.
  const [count, setCount] = useState(STEP);
  const rest = emojis.length - count;
  return (
    <section>
      <h3>{title}</h3>
      <div class="emoji-section">
        {emojis.slice(0, count).map((emoji) => (
          <EmojiButton key={emoji.shortcode} emoji={emoji} onSelect={onSelect} />
        ))}
        {rest > 0 && (
          <button type="button" class="btn small plain" onClick={() => setCount(count + STEP)}>
            {t("{0} more…", [getNumberFormat(getInterfaceLanguage(), {}).format(rest)])}
          </button>
        )}
      </div>
    </section>
  );
}

/** The emoji of the user's server, to choose one for a text. */
export function CustomEmojisModal({
  instance,
  onClose,
  onSelect,
  defaultSearchTerm,
}: CustomEmojisModalProps) {
  const [state, setState] = useState<"default" | "loading" | "error">("loading");
  const [emojis, setEmojis] = useState<CustomEmojis>();
  // Read once, so the section doesn't shift while the sheet is open.
  const [recent] = useState(getRecentEmojis);
  const [query, setQuery] = useState(defaultSearchTerm ?? "");
  const { size, change } = useSize();
  const field = useRef<HTMLInputElement>(null);
  const sheet = useRef<HTMLDivElement>(null);

  useEffect(() => {
    getCustomEmojis(instance).then(
      (loaded) => {
        setEmojis(loaded);
        setState("default");
      },
      () => setState("error"),
    );
  }, [instance]);

  const hasEmojis = Boolean(emojis?.list.length);
  // The field exists only once there are emoji, so focus has to wait for them. The caret goes
  // behind a given search term. The query is no dependency: otherwise typing in the middle would
  // throw the caret to the end.
  useEffect(() => {
    field.current?.focus();
    field.current?.setSelectionRange(query.length, query.length);
  }, [hasEmojis]);

  // Undefined means no search and shows the sections; an empty array means a search without
  // matches.
  const found = useMemo(
    () =>
      query.trim() && emojis
        ? emojis.search.search(toComparable(query.trim()), { limit: MOST_FOUND })
        : undefined,
    [emojis, query],
  );
  const sections = useMemo(() => (emojis ? listSections(emojis, recent) : []), [emojis, recent]);

  function select(emoji: CustomEmoji) {
    onSelect(`:${emoji.shortcode}:`);
    onClose();
    // Noting comes after the text has its emoji and the sheet was told to close, so a failure in
    // storage can hinder neither. The whole list goes along to weed out emoji that are no longer
    // offered.
    queueMicrotask(() => noteRecentEmoji(emoji, emojis?.list ?? []));
  }

  return (
    <Sheet
      class="custom-emojis-sheet"
      style={{ "--custom-emoji-size": size }}
      title={
        <>
          {t("Custom emojis")}{" "}
          {state === "loading" ? <Loader abrupt /> : <small class="insignificant">• {instance}</small>}
        </>
      }
      onClose={onClose}
    >
      <div ref={sheet}>
        {hasEmojis && (
          <form
            class="emoji-search"
            onSubmit={(event) => {
              event.preventDefault();
              // Enter takes the best match, and does nothing without a search or a match.
              const [first] = found ?? [];
              if (first) select(first.item);
            }}
          >
            <input
              ref={field}
              type="search"
              placeholder={t("Search emoji")}
              aria-label={t("Search emoji")}
              autoComplete="off"
              autoCorrect="off"
              autoCapitalize="off"
              spellcheck={false}
              dir="auto"
              value={query}
              onInput={({ currentTarget }) => {
                setQuery(currentTarget.value);
                // The best matches stand at the top, out of sight if the sheet stayed scrolled
                // down.
                currentTarget.closest(".sheet-body")?.scrollTo(0, 0);
              }}
            />
            <button
              type="button"
              class="icon-btn"
              disabled={size <= 1}
              title={t("Zoom out")}
              onClick={() => change(-0.5)}
            >
              <Icon icon="zoom-out" alt={t("Zoom out")} />
            </button>
            <button
              type="button"
              class="icon-btn"
              disabled={size >= 2}
              title={t("Zoom in")}
              onClick={() => change(0.5)}
            >
              <Icon icon="zoom-in" alt={t("Zoom in")} />
            </button>
          </form>
        )}
        {state === "error" && <p class="state">{t("Error loading custom emojis")}</p>}
        {state === "default" && !hasEmojis && (
          <p class="state">{t("Custom emojis are not available on this server.")}</p>
        )}
        {found?.length === 0 && <p class="state">{t("No results")}</p>}
        {found ? (
          <ul class="emoji-matches">
            {found.map(({ item }) => (
              <li key={item.shortcode}>
                <EmojiButton emoji={item} hasName onSelect={select} />
              </li>
            ))}
          </ul>
        ) : (
          sections.map(([title, list]) => (
            <Section key={title} title={title} emojis={list} onSelect={select} />
          ))
        )}
      </div>
    </Sheet>
  );
}
