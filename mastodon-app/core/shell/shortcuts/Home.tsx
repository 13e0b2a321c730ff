/*
 * Renders the home timeline, either alone or handed as a child to the desk of columns. The
 * timeline and the notifications button come from the screen registry by name, and each is left
 * out when nothing is found there. Once mounted, it also starts a search for unsent drafts, which
 * waits for the first posts.
 */
import { memo } from "preact/compat";
import { useEffect } from "preact/hooks";
import { useSnapshot } from "valtio";
import { t } from "../../i18n/t.ts";
import { lazyScreen } from "../../kit/lazyScreen.tsx";
import { getScreen } from "../../start/screens.ts";
import { states } from "../../state/states.ts";
import { askUntilKnown } from "../../util/askUntilKnown.ts";
import { afterFirstPosts, noteFirstPosts } from "../../util/firstPosts.ts";
import { askUntilBack } from "../../util/leftPage.ts";
import { isColumnMode } from "./viewMode.ts";

const Columns = lazyScreen(async () => (await import("./Columns.tsx")).Columns);

async function findUnsentDrafts(): Promise<void> {
  await afterFirstPosts();
  // The modules are imported only after that wait, so they do not compete with loading the first
  // posts.
  const [{ findDrafts }, { resumeEdit }] = await askUntilBack(() =>
    Promise.all([import("../offerDrafts.ts"), import("../resumeEdit.ts")]),
  );
  askUntilKnown(resumeEdit);
  await findDrafts();
}

/** The page under all others: the home timeline, or a desk of columns. */
export const Home = memo(function Home() {
  const { settings, shortcuts } = useSnapshot(states);

  useEffect(() => {
    // By then a page that was just reloaded has let go of its drafts, too.
    findUnsentDrafts().catch((error: unknown) => console.warn("[drafts]", error));
  }, []);

  // The stored list can have gaps: [null] has a length of 1 but gives no desk.
  const isDesk = isColumnMode(settings) && shortcuts.some(Boolean);
  useEffect(() => {
    if (isDesk) noteFirstPosts();
  }, [isDesk]);
  // Falls back to the plain timeline when the paginated one is not registered.
  const Following = (settings.paginatedTimeline && getScreen("Following2")) || getScreen("Following");
  const NotificationsButton = getScreen("NotificationsButton");
  const timeline = Following && (
    <Following
      title={t("Home")}
      path="/"
      id="home"
      headerStart={false}
      headerEnd={NotificationsButton && <NotificationsButton />}
    />
  );
  return isDesk ? <Columns>{timeline}</Columns> : <>{timeline}</>;
});
