/*
 * Follows a chain of quotes from one post downwards and lists the posts as they are found.
 * walkQuotes reports each post through a callback and finally returns the id to go on from, or
 * nothing at the end of the chain. That result decides between a button for continuing and the
 * closing words. An AbortController ends the walk when the sheet goes away.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { t } from "../../../core/i18n/t.ts";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { Loader } from "../../../core/kit/Loader.tsx";
import { Sheet } from "../../../core/kit/sheets/Sheet.tsx";
import { TryAgain } from "../../../core/kit/TryAgain.tsx";
import type { StoredStatus } from "../../../core/state/states.ts";
import { QuotedPosts } from "./QuotedPosts.tsx";
import { getQuotedId, walkQuotes } from "./walkQuotes.ts";

export interface QuoteSheetProps {
  statusId: string;
  instance: string;
  onClose?: () => void;
}

/** A post, what it quotes, what that quotes, and so on. */
export function QuoteChainModal({ statusId, instance, onClose = () => {} }: QuoteSheetProps) {
  const [posts, setPosts] = useState<readonly StoredStatus[]>([]);
  // Where the last walk stopped. Undefined after a finished walk means that the chain has ended.
  const [next, setNext] = useState<string>();
  const [state, setState] = useState<"default" | "loading" | "error">("loading");
  const walk = useRef<AbortController>();

  async function follow(id: string) {
    const controller = new AbortController();
    const { signal } = controller;
    walk.current = controller;
    setState("loading");
    try {
      // The ids already listed go along, as a continued walk adds to the same list. They come from
      // the render whose button was pressed, so they include the posts of earlier walks.
      const known = posts.map((post) => post.id);
      const rest = await walkQuotes(
        id,
        instance,
        known,
        (post) => setPosts((before) => [...before, post]),
        signal,
      );
      // After an abort the sheet is gone, so neither a result nor an error may touch its state.
      if (signal.aborted) return;
      setNext(rest);
      setState("default");
    } catch {
      if (!signal.aborted) setState("error");
    }
  }
  const last = posts.at(-1);
  // Posts found before a failure stay listed, so a retry starts at what the last of them quotes.
  // If 9 and 8 are listed and 8 quotes 7, it goes on with 7. With an empty list it starts over at
  // statusId.
  const getFailedId = () => (last && getQuotedId(last)) ?? statusId;
  // Runs once per mount, so another statusId needs a newly mounted sheet.
  useEffect(() => {
    void follow(statusId);
    return () => walk.current?.abort();
  }, []);

  // The tag reads "3+" while more may follow and "3" once the chain has ended. Below, loading is
  // tested before `next`, because `next` keeps its old id during a continued walk and the button
  // would otherwise stay and start a second one.
  return (
    <Sheet
      id="quote-chain-modal"
      title={
        <>
          <b>{t("Quote chain")}</b>{" "}
          {posts.length > 0 && (
            <small class="tag">
              {posts.length}
              {(state === "loading" || next) && "+"}
            </small>
          )}
        </>
      }
      onClose={onClose}
    >
      <QuotedPosts posts={posts} instance={instance} isCut showQuoteCount={(count) => count > 1} />
      <div class="ui-state" role={state === "error" ? "alert" : undefined}>
        {state === "error" ? (
          <>
            <p>{t("Failed to unwrap quote chain")}</p>
            <TryAgain class="btn plain" onRetry={() => void follow(getFailedId())} />
          </>
        ) : state === "loading" ? (
          <Loader />
        ) : next ? (
          <button type="button" class="btn plain" onClick={() => void follow(next)}>
            <Icon icon="arrow-down" /> {t("Continue unwrapping…")}
          </button>
        ) : (
          t("The end.")
        )}
      </div>
    </Sheet>
  );
}
