import { useEffect, useState } from "preact/hooks";
import { useSearchParams } from "../../core/kit/links/router.tsx";
import { useLatestRun } from "../../core/kit/useLatestRun.ts";
import { generateYearPosts, getGeneratingYear, readYear, type YearPost } from "./yearArchive.ts";
import { parseYear } from "./yearPosts.ts";

export type UiState = "default" | "generating" | "error" | "loading" | "results" | "no-data";

export const NO_POSTS: readonly YearPost[] = [];

/** A post that lies over this page has the address and the keys. */
export const isOnTop = () => location.hash.includes("/yip");

/** The archive of a year, once it has been read from this device, and what makes one */
export function useYear(year: number | undefined) {
  const [, setSearch] = useSearchParams();
  const [uiState, setUiState] = useState<UiState>(year ? "loading" : "default");
  const [posts, setPosts] = useState(NO_POSTS);
  const [isPartial, setPartial] = useState(false);
  const runs = useLatestRun();

  async function open() {
    setPosts(NO_POSTS);
    setUiState(year === undefined ? "default" : "loading");
    try {
      // Also without a year: whatever was under way belongs to the page before.
      const found = await runs.run(async () => ({ record: year && (await readYear(year)) }));
      if (!found || year === undefined) return;
      setPosts(found.record ? found.record.posts : NO_POSTS);
      setPartial(Boolean(found.record && found.record.isPartial));
      setUiState(found.record ? "results" : "no-data");
    } catch {
      setUiState("error");
    }
  }
  useEffect(() => void open(), [year]);

  /** Begins a year, or without `failed` follows one that is on its way: whoever began that hears of its failure. */
  async function generate(wanted: number, failed?: string) {
    setUiState("generating");
    const isMade = await runs.run(() =>
      generateYearPosts(wanted).then(
        () => true,
        () => {
          if (failed) alert(failed);
          return false;
        },
      ),
    );
    if (isMade === undefined) return;
    // Whoever has opened a post over this page finds it in the list of years.
    if (isMade && isOnTop()) setSearch({ year: String(wanted) });
    else setUiState(isMade ? "default" : "error");
  }

  useEffect(() => {
    const running = getGeneratingYear();
    if (year === undefined && running) void generate(running);
  }, [year]);

  /** Opens the year that somebody has written, and makes it first where it isn't kept. */
  async function start(text: string) {
    const wanted = parseYear(text);
    if (!wanted) {
      alert("Invalid year.");
      return;
    }
    const read = await runs.run(async () => ({ known: await readYear(wanted).catch(() => undefined) }));
    if (!read) return;
    if (!read.known) await generate(wanted, "Unable to generate year posts. Please try again.");
    else if (isOnTop()) setSearch({ year: text });
  }

  return { uiState, posts, isPartial, open, generate, start };
}
