import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useSearchParams } from "../../core/kit/links/router.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { useLatestRun } from "../../core/kit/useLatestRun.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { wait } from "../../core/util/wait.ts";
import { DeckHead } from "../timeline/DeckHead.tsx";
import { CatchupResults } from "./CatchupResults.tsx";
import { CatchupHelp, type CatchupReach, CatchupStart } from "./CatchupStart.tsx";
import type { Catchup as CatchupRecord } from "./catchupPosts.ts";
import { fetchCatchupPosts, readCatchup, storeCatchup } from "./catchupRecords.ts";
import { noteBarredAuthors } from "./noteBarredAuthors.ts";
import "./Catchup.css";

/** So long a kept catch-up waits to hear who has been muted or blocked since. */
const PATIENCE_MS = 3000;
/** From a new one the server has just left them out. */
const NEW_MS = 600_000;

/** Gathers the posts and keeps them. Gives the id of the new catch-up, or null when there was nothing to be had. */
async function gather(duration: number | null): Promise<string | null> {
  const endAt = Date.now();
  const startAt = duration === null ? null : endAt - duration;
  const { posts, error } = await fetchCatchupPosts(startAt);
  if (!error) return storeCatchup(posts, startAt, endAt);
  showToastNotice(t("Unable to load posts."));
  const oldest = posts.at(-1);
  // This device's clock may be behind.
  const reachedAt = oldest && Math.min(Date.parse(oldest.createdAt), endAt);
  return reachedAt === undefined ? null : storeCatchup(posts, reachedAt, endAt, true);
}

/** What the people whom the user follows have written lately, in an overview. */
export function Catchup() {
  const [search, setSearch] = useSearchParams();
  const id = search.get("id");
  const [phase, setPhase] = useState<"start" | "loading" | "results">(id ? "loading" : "start");
  // Whoever tries again after a failure means the same hours.
  const [reach, setReach] = useState<CatchupReach>({ step: 1, isUntilLast: true });
  const [catchup, setCatchup] = useState<CatchupRecord>();
  const [isHelpOpen, setHelpOpen] = useState(false);
  const page = useRef<HTMLDivElement>(null);
  const runs = useLatestRun();
  const { instance } = clientApi();
  useTitle(t("Catch-up"), "/catchup");

  useEffect(() => {
    setCatchup(undefined);
    setPhase(id ? "loading" : "start");
    // Also without an id: whatever was under way belongs to the page before.
    void runs
      .run(async () => {
        const found = id ? await readCatchup(id) : undefined;
        if (found && Date.now() - found.endAt > NEW_MS)
          await Promise.race([noteBarredAuthors(found.posts), wait(PATIENCE_MS)]);
        return { found };
      })
      .then((read) => {
        if (!read) return;
        setCatchup(read.found);
        setPhase(read.found ? "results" : "start");
      });
  }, [id]);

  async function start(duration: number | null) {
    setPhase("loading");
    const { hash } = location;
    const newId = await runs.run(() => gather(duration));
    if (newId === undefined) return;
    // Whoever has gone on, or has opened a post over this page, finds it among the previous ones.
    if (newId && location.hash === hash) setSearch({ id: newId });
    else setPhase("start");
  }

  const hasResults = phase === "results" && catchup;
  const title = (
    <h1>
      {t("Catch-up")} <sup>{t("beta")}</sup>
    </h1>
  );
  return (
    <div ref={page} id="catchup-page" class="deck-container" tabIndex={-1}>
      <div class="timeline-deck deck wide">
        <DeckHead
          title={phase === "start" ? undefined : title}
          isLoading={phase === "loading"}
          onPress={() => page.current?.scrollTo({ top: 0, behavior: "smooth" })}
          start={
            hasResults ? (
              <Link to="/catchup" class="icon-btn">
                <Icon icon="history2" size="l" alt={t("Catch-up")} />
              </Link>
            ) : undefined
          }
          end={
            hasResults && (
              <button type="button" class="btn plain" onClick={() => setHelpOpen(true)}>
                {t("Help")}
              </button>
            )
          }
        />
        {phase === "start" && (
          <CatchupStart reach={reach} onChange={setReach} onStart={(duration) => void start(duration)} />
        )}
        {phase === "loading" && (
          <div class="state" role="status">
            <Loader abrupt={!id} />
            {!id && (
              <>
                <p>{t("Fetching posts…")}</p>
                <p class="insignificant">{t("This might take a while.")}</p>
              </>
            )}
          </div>
        )}
        {hasResults && <CatchupResults key={catchup.id} catchup={catchup} instance={instance} page={page} />}
      </div>
      {isHelpOpen && (
        <ModalSheet onClose={() => setHelpOpen(false)}>
          <Sheet title={t("Help")} onClose={() => setHelpOpen(false)}>
            <CatchupHelp />
          </Sheet>
        </ModalSheet>
      )}
    </div>
  );
}
