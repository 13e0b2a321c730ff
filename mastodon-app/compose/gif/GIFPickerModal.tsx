/*
 * Shows a sheet in which the user searches for GIFs, pages through them and picks one. Typing
 * starts a search after a pause, while submitting the form or pressing a page button starts it at
 * once; all of them go through `search`, which reads the text from the field itself. The answer
 * lands in `page`, and `state` decides what is drawn around it. A pick closes the sheet and hands
 * the converted GIF to the caller.
 */
import debounce from "just-debounce-it";
import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { LatestRun } from "../../core/util/latestRun.ts";
import {
  type GIF,
  type GIFChoice,
  type GIFPage,
  getThumbnail,
  PAGE_SIZE,
  searchGIFs,
  toChoice,
} from "./searchGIFs.ts";
import "./GIFPickerModal.css";

/**
 * Counts from the last keystroke, so a word typed without a long pause costs one request.
 */
const TYPING_MS = 1000;

export interface GIFPickerModalProps {
  onClose: () => void;
  onSelect: (gif: GIFChoice) => void;
}

/**
 * The caption falls back to the title where the alternative text is empty, and is held to the
 * thumbnail's width so that a long one wraps.
 */
function GIFButton({ gif, onPress }: { gif: GIF; onPress: () => void }) {
  const { url, webp, width, height } = getThumbnail(gif);
  return (
    <button type="button" class="gif-button" onClick={onPress}>
      <figure>
        <picture>
          {webp && <source srcset={webp} type="image/webp" />}
          <img
            src={url}
            width={width}
            height={height}
            alt={gif.alt_text ?? ""}
            loading="lazy"
            decoding="async"
            referrerpolicy="no-referrer"
          />
        </picture>
        <figcaption dir="auto" style={{ maxWidth: width }}>
          {gif.alt_text || gif.title}
        </figcaption>
      </figure>
    </button>
  );
}

/** Looks for moving pictures on a service of their own. */
export function GIFPickerModal({ onClose, onSelect }: GIFPickerModalProps) {
  const [state, setState] = useState<"default" | "loading" | "results" | "error">("default");
  // Kept apart from `state`, so the old results stay on screen, marked as busy, while the next
  // ones load.
  const [page, setPage] = useState<GIFPage>();
  const field = useRef<HTMLInputElement>(null);
  const results = useRef<HTMLDivElement>(null);
  const searches = useRef(new LatestRun());

  async function search(offset: number) {
    // A typed search that still waits would lead back to the first page.
    searchSoon.cancel();
    const query = field.current?.value.trim();
    // An emptied field leaves the results that are shown as they are, but the waiting search is
    // already cancelled.
    if (!query) return;
    setState("loading");
    // The sheet's body scrolls, not the list, so it is looked up from the list; a new page then
    // begins at its top.
    results.current?.closest(".sheet-body")?.scrollTo({ top: 0, behavior: "smooth" });
    try {
      const found = await searches.current.run(() => searchGIFs(query, offset));
      if (!found) return;
      setPage(found);
      setState("results");
    } catch {
      setState("error");
    }
  }
  // The debounced function is made once and would go on calling the `search` of the first render.
  // Through this ref it reaches the one of the latest render.
  const newestSearch = useRef(search);
  newestSearch.current = search;
  // A new one at each render would have a timer of its own, and `cancel` would miss the search
  // that an earlier one still has waiting.
  const searchSoon = useMemo(() => debounce(() => void newestSearch.current(0), TYPING_MS), []);

  useEffect(() => {
    field.current?.focus();
    // After closing, neither a waiting timer nor a running search should touch this component.
    return () => {
      searchSoon.cancel();
      searches.current.close();
    };
  }, []);

  function select(gif: GIF) {
    const choice = toChoice(gif);
    // Closes in any case; a GIF that can't be turned into a choice is dropped without calling
    // `onSelect`.
    onClose();
    if (choice) onSelect(choice);
  }

  // All three are 0 before the first answer, which hides both page buttons. With offset 50, count
  // 10 and total 60, "Previous" shows and "Next" doesn't, as 50 + 10 is not below 60.
  const { offset = 0, count = 0, total_count: total = 0 } = page?.pagination ?? {};
  const isLoading = state === "loading";
  return (
    <Sheet class="gif-sheet" onClose={onClose} title={t("Add GIF")}>
      <div ref={results}>
        <form
          class="gif-search"
          onSubmit={(event) => {
            // Otherwise the browser would submit the form itself and leave the page.
            event.preventDefault();
            void search(0);
          }}
        >
          <input
            ref={field}
            type="search"
            name="q"
            placeholder={t("Search GIFs")}
            aria-label={t("Search GIFs")}
            required
            autoComplete="off"
            autoCorrect="off"
            autoCapitalize="off"
            spellcheck={false}
            dir="auto"
            onInput={searchSoon}
          />
          <button type="submit" class="gif-credit" title={t("Powered by GIPHY")}>
            {t("Powered by GIPHY")}
          </button>
        </form>
        {state === "default" && <p class="state">{t("Type to search GIFs")}</p>}
        {state === "error" && <p class="state">{t("Error loading GIFs")}</p>}
        {isLoading && !page?.data.length && (
          <p class="state">
            <Loader abrupt />
          </p>
        )}
        {state === "results" && page?.data.length === 0 && <p class="state">{t("No results")}</p>}
        {state !== "error" && page && page.data.length > 0 && (
          <>
            <div class={`gif-results ${isLoading ? "is-busy" : ""}`}>
              {page.data.map((gif) => (
                <GIFButton key={gif.id} gif={gif} onPress={() => select(gif)} />
              ))}
            </div>
            <p class="gif-pages">
              {offset > 0 && (
                <button
                  type="button"
                  class="btn"
                  disabled={isLoading}
                  onClick={() => void search(offset - PAGE_SIZE)}
                >
                  {t("Previous")}
                </button>
              )}
              {offset + count < total && (
                <button
                  type="button"
                  class="btn"
                  disabled={isLoading}
                  onClick={() => void search(offset + PAGE_SIZE)}
                >
                  {t("Next")}
                </button>
              )}
            </p>
          </>
        )}
      </div>
    </Sheet>
  );
}
