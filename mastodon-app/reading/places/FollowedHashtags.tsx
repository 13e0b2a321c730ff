import { useEffect, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { hashtagRoute } from "../../core/content/hashtagRoute.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import { fetchFollowedTags } from "../../core/state/followedTags.ts";
import { PlainPage } from "./PlainPage.tsx";

/** The hashtags that the user follows */
export function FollowedHashtags() {
  const [names, setNames] = useState<readonly string[]>([]);
  const [state, setState] = useState<"loading" | "default" | "error">("loading");
  const { instance } = clientApi();
  useTitle(t("Followed Hashtags"), "/fh");

  async function load() {
    setState("loading");
    try {
      setNames((await fetchFollowedTags()).map(({ name }) => name));
      setState("default");
    } catch {
      setState("error");
    }
  }
  useEffect(() => void load(), []);

  return (
    <PlainPage id="followed-hashtags-page" title={t("Followed Hashtags")}>
      {names.length > 0 ? (
        <>
          <ul class="link-list">
            {names.map((name) => (
              <li key={name}>
                <Link to={hashtagRoute(name, instance)}>
                  <Icon icon="hashtag" alt="#" /> <span>{name}</span>
                </Link>
              </li>
            ))}
          </ul>
          {names.length > 1 && (
            <footer class="ui-state">
              <small class="insignificant">
                {t("{0, plural, one {# hashtag} other {# hashtags}}", [names.length])}
              </small>
            </footer>
          )}
        </>
      ) : state === "error" ? (
        <div class="state" role="alert">
          <p>{t("Unable to load followed hashtags.")}</p>
          <button type="button" class="btn" onClick={() => void load()}>
            {t("Try again")}
          </button>
        </div>
      ) : (
        <p class="state">{state === "loading" ? <Loader /> : t("No hashtags followed yet.")}</p>
      )}
    </PlainPage>
  );
}
