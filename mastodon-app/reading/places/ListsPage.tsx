import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { ListExclusiveBadge } from "../../core/kit/ListExclusiveBadge.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import { fetchLists } from "../../core/state/lists.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import { PlainPage } from "./PlainPage.tsx";

type List = mastodon.v1.List;

/** The user's lists, and the way to a new one. */
export function ListsPage() {
  const [lists, setLists] = useState<readonly List[]>([]);
  const [state, setState] = useState<"loading" | "default" | "error">("loading");
  const [runs] = useState(() => new LatestRun());
  useTitle(t("Lists"), "/l");

  async function load() {
    setState("loading");
    try {
      const found = await runs.run(() => fetchLists());
      if (!found) return;
      setLists(found);
      setState("default");
    } catch {
      setState("error");
    }
  }
  useEffect(() => void load(), []);

  return (
    <PlainPage id="lists-page" title={t("Lists")}>
      {lists.length > 0 ? (
        <>
          <ul class="link-list">
            {lists.map(({ id, title, exclusive }) => (
              <li key={id}>
                <Link to={`/l/${id}`}>
                  <Icon icon="list" /> <span>{title}</span>
                  {exclusive && <ListExclusiveBadge insignificant />}
                </Link>
              </li>
            ))}
          </ul>
          {lists.length > 1 && <ListsFooter lists={lists} />}
        </>
      ) : state === "loading" ? (
        <p class="state">
          <Loader />
        </p>
      ) : state === "error" ? (
        <div class="state" role="alert">
          <p>{t("Unable to load lists.")}</p>
          <button type="button" class="btn" onClick={() => void load()}>
            {t("Try again")}
          </button>
        </div>
      ) : (
        <p class="state">{t("No lists yet.")}</p>
      )}
    </PlainPage>
  );
}

const ListsFooter = ({ lists }: { lists: readonly List[] }) => (
  <footer class="ui-state">
    {lists.some(({ exclusive }) => exclusive) && (
      <p>
        <ListExclusiveBadge /> {t("Posts on this list are hidden from Home/Following")}
      </p>
    )}
    <small class="insignificant">{t("{0, plural, one {# list} other {# lists}}", [lists.length])}</small>
  </footer>
);
