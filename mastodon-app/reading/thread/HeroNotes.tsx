/*
 * Draws the notes under an opened post, chosen by login, server and loading phase. A visitor is
 * led to the login and the post's route is put in session storage; a user looking through another
 * server can have the post searched for on their own and is taken to it there. Waiting and failure
 * of the thread are shown according to how many replies the post is said to have.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { describeError } from "../../core/api/describeError.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { navigate } from "../../core/kit/links/router.tsx";
import { TryAgain } from "../../core/kit/TryAgain.tsx";
import { searchPost } from "../../core/links/unfurlMastodonLink.ts";
import { useLoggedIn } from "../../core/start/loggedIn.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { store } from "../../core/storage/store.ts";
import { settings } from "../../settings.ts";
import { statusRoute } from "../post/statusRoute.ts";
import type { LoadedThread } from "./useThread.ts";

/**
 * From this many expected replies on, the loader is told to be abrupt.
 */
const MANY_REPLIES = 3;

/** Leads to the sign-in, on the server that the client was made for. */
function getLoginRoute(): string {
  // With a server set, its name is encoded into the query together with submit=1; otherwise the
  // plain login page opens.
  const { MIRELO_DEFAULT_INSTANCE: server } = settings;
  return server ? `/login?${new URLSearchParams({ instance: server, submit: "1" })}` : "/login";
}

/** Whoever logs in here comes back to the post. */
const VisitorNote = ({ route }: { route: string }) => (
  <div class="post-status-banner">
    <p>{t("You're not logged in. Interactions (reply, boost, etc) are not possible.")}</p>
    <Link to={getLoginRoute()} class="btn" onClick={() => store.session.set("loginRedirect", route)}>
      {t("Log in")}
    </Link>
  </div>
);

interface OtherServerNoteProps {
  hero?: StoredStatus;
  instance: string;
  isLoading: boolean;
}

function OtherServerNote({ hero, instance, isLoading }: OtherServerNoteProps) {
  const [isSearching, setIsSearching] = useState(false);
  // It is gone when the user has closed the post or gone on to another one.
  const isShown = useRef(true);
  useEffect(
    () => () => {
      // HeroNotes keys this note by the post's id, so going to another post unmounts it too, and
      // the flag belongs to a single post.
      isShown.current = false;
    },
    [],
  );

  async function handleSwitch() {
    setIsSearching(true);
    try {
      // Thrown so that a post without an address ends in the same message as a search that fails.
      if (!hero?.url) throw new Error("No results");
      const { post, instance: own } = await searchPost(clientApi().instance, hero.url);
      // The search may finish after the user has left; navigating then would pull them away from
      // where they are now.
      if (isShown.current) navigate(statusRoute(post.id, own));
    } catch (error) {
      if (!isShown.current) return;
      // Needed on failure alone, so that the button can be pressed again; success leads away from
      // this page.
      setIsSearching(false);
      alert(t("Error: {e}", { e: describeError(error) }));
    }
  }

  return (
    <div class="post-status-banner">
      <p>
        <RichText
          text="This post is from another server (<0>{instance}</0>). Interactions (reply, boost, etc) are not possible."
          values={{ instance }}
          components={[<b />]}
        />
      </p>
      <button
        type="button"
        class="btn"
        disabled={isLoading || isSearching}
        onClick={() => void handleSwitch()}
      >
        <Icon icon="transfer" /> {t("Switch to my server to enable interactions")}
      </button>
    </div>
  );
}

export interface HeroNotesProps extends Pick<LoadedThread, "phase" | "reload"> {
  hero?: StoredStatus;
  instance: string;
  hasReplies: boolean;
}

/** Below the post that was opened: why it can't be answered, and what is the matter with its replies. */
export function HeroNotes({ hero, instance, phase, reload, hasReplies }: HeroNotesProps) {
  const isLoggedIn = useLoggedIn();
  const isLoading = phase === "loading";
  // The count the post itself carries, known before its replies are. With 0, or with no post yet,
  // no loader appears; a failure is still shown if the post answers another one, as that part of
  // the thread is lacking too.
  const expected = hero?.repliesCount ?? 0;
  // Visitors are left out here, so the two banners never stand together.
  const isElsewhere = isLoggedIn && instance !== clientApi().instance;
  return (
    <>
      {hero && !isLoggedIn && !isLoading && <VisitorNote route={statusRoute(hero.id, instance)} />}
      {isElsewhere && <OtherServerNote key={hero?.id} {...{ hero, instance, isLoading }} />}
      {isLoading && expected > 0 && !hasReplies && (
        <div class="ui-state">
          <Loader isAnswer abrupt={expected >= MANY_REPLIES} />
        </div>
      )}
      {phase === "error" && (expected > 0 || hero?.inReplyToId) && (
        <div class="ui-state" role="alert">
          <p>{t("Unable to load replies.")}</p>
          <TryAgain onRetry={reload} />
        </div>
      )}
    </>
  );
}
