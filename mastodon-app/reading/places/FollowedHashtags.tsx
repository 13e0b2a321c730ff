/*
 * Lists the hashtags that the user follows, each as a link to its page on the user's own server.
 * The names are loaded through useLoaded, and its state and reload are handed to EmptyState, which
 * stands in for the list as long as there are no names. A count appears below from two names on.
 */
import { clientApi } from "../../core/api/clients.ts";
import { nullIfMissing } from "../../core/api/isMissing.ts";
import { hashtagRoute } from "../../core/content/hashtagRoute.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import { fetchFollowedTags } from "../../core/state/followedTags.ts";
import { EmptyState } from "../lists/EmptyState.tsx";
import { useLoaded } from "../lists/useLoaded.ts";
import { PlainPage } from "./PlainPage.tsx";

/**
 * When nullIfMissing gives null, the list counts as empty, so the page can say that nothing is
 * followed instead of showing an error.
 */
const fetchNames = async () => ((await nullIfMissing(fetchFollowedTags())) ?? []).map(({ name }) => name);

/** The hashtags that the user follows */
export function FollowedHashtags() {
  // Starting from an empty array lets the first render read names.length before anything has
  // loaded.
  const { value: names, state, reload } = useLoaded<readonly string[]>(fetchNames, []);
  const { instance } = clientApi();
  useTitle(t("Followed Hashtags"), "/fh");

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
      ) : (
        <EmptyState
          state={state}
          reload={reload}
          emptyText={t("No hashtags followed yet.")}
          errorText={t("Unable to load followed hashtags.")}
        />
      )}
    </PlainPage>
  );
}
