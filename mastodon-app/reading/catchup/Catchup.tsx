import { useEffect, useRef, useState } from "preact/hooks";
import { useSearchParams } from "react-router-dom";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { NavMenu } from "../../core/shell/navigation/NavMenu.tsx";
import { CatchupResults } from "./CatchupResults.tsx";
import { CatchupHelp, CatchupStart } from "./CatchupStart.tsx";
import type { Catchup as CatchupRecord } from "./catchupPosts.ts";
import { fetchCatchupPosts, readCatchup, storeCatchup } from "./catchupRecords.ts";
import "../timeline/Timeline.css";
import "./Catchup.css";

/** What the people whom the user follows have written lately, in an overview. */
export function Catchup() {
  const [search, setSearch] = useSearchParams();
  const id = search.get("id");
  const [phase, setPhase] = useState<"start" | "loading" | "results">("start");
  const [catchup, setCatchup] = useState<CatchupRecord>();
  const [isHelpOpen, setHelpOpen] = useState(false);
  const isShown = useRef(true);
  const { instance } = clientApi();
  useTitle(t("Catch-up"), "/catchup");
  useEffect(
    () => () => {
      isShown.current = false;
    },
    [],
  );

  useEffect(() => {
    let isWanted = true;
    setCatchup(undefined);
    if (!id) {
      setPhase("start");
      return;
    }
    void readCatchup(id).then((found) => {
      if (!isWanted) return;
      setCatchup(found);
      setPhase(found ? "results" : "start");
    });
    return () => {
      isWanted = false;
    };
  }, [id]);

  async function start(duration: number | null) {
    setPhase("loading");
    const endAt = Date.now();
    const startAt = duration === null ? null : endAt - duration;
    const { posts, error } = await fetchCatchupPosts(startAt);
    if (error) showToastNotice(t("Unable to load posts."));
    if (error && posts.length === 0) {
      setPhase("start");
      return;
    }
    const newId = await storeCatchup(posts, startAt, endAt);
    // Whoever has gone on finds it among the previous ones.
    if (isShown.current) setSearch({ id: newId });
  }

  const hasResults = phase === "results" && catchup;
  return (
    <div id="catchup-page" class="deck-container" tabIndex={-1}>
      <div class="timeline-deck deck wide">
        <header class={`deck-head${phase === "loading" ? " loading" : ""}`}>
          <div>
            <NavMenu />
            {hasResults ? (
              <Link to="/catchup" class="icon-btn">
                <Icon icon="history2" size="l" alt={t("Catch-up")} />
              </Link>
            ) : (
              <Link to="/" class="icon-btn">
                <Icon icon="home" size="l" alt={t("Home")} />
              </Link>
            )}
          </div>
          {phase === "start" ? (
            <span />
          ) : (
            <h1>
              {t("Catch-up")} <sup>{t("beta")}</sup>
            </h1>
          )}
          <div>
            {hasResults && (
              <button type="button" class="btn plain" onClick={() => setHelpOpen(true)}>
                {t("Help")}
              </button>
            )}
          </div>
        </header>
        {phase === "start" && <CatchupStart onStart={(duration) => void start(duration)} />}
        {phase === "loading" && (
          <div class="state" role="status">
            <Loader abrupt />
            <p>{t("Fetching posts…")}</p>
            <p class="insignificant">{t("This might take a while.")}</p>
          </div>
        )}
        {hasResults && <CatchupResults key={catchup.id} catchup={catchup} instance={instance} />}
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
