/*
 * Lists the posts that the server holds for a later time and opens one of them in a sheet. A load
 * walks through the pages of the server's list, turns each entry into the shape of a stored post
 * and keeps its planned time beside it. useLoaded hands back the posts with the state and error of
 * the load, and these three decide between the list, a notice that the server can't schedule, and
 * the empty state. A failed reload leaves a list that is already there on the screen, with a retry
 * above it.
 */
import { MenuItem } from "@szhsin/react-menu";
import { useSnapshot } from "valtio";
import { clientApi } from "../../../core/api/clients.ts";
import { isMissing } from "../../../core/api/isMissing.ts";
import { Paginator } from "../../../core/api/paginator.ts";
import { t } from "../../../core/i18n/t.ts";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { MoreMenu } from "../../../core/kit/menus/MoreMenu.tsx";
import { ModalSheet } from "../../../core/kit/sheets/ModalSheet.tsx";
import { useOpened } from "../../../core/kit/sheets/useOpened.ts";
import { useTitle } from "../../../core/kit/useTitle.ts";
import { type StoredStatus, states } from "../../../core/state/states.ts";
import { attempt } from "../../../core/util/attempt.ts";
import { EmptyState } from "../../lists/EmptyState.tsx";
import { FailedReload } from "../../lists/FailedReload.tsx";
import { useLoaded } from "../../lists/useLoaded.ts";
import { PlainPage } from "../PlainPage.tsx";
import { ScheduledPostPreview } from "./ScheduledPostPreview.tsx";
import { ScheduledPostSheet } from "./ScheduledPostSheet.tsx";
import { type ScheduledStatus, toStatus } from "./toStatus.ts";

interface ScheduledPost {
  post: StoredStatus;
  /**
   * Stays the server's string here and becomes a Date only when the sheet is drawn.
   */
  scheduledAt: string;
}

async function fetchScheduled(): Promise<ScheduledPost[]> {
  const { list } = clientApi().masto.v1.scheduledStatuses;
  const found: ScheduledPost[] = [];
  // Up to 40 entries are asked for at a time, and an empty page ends the walk.
  for await (const page of new Paginator(list.$raw, { limit: 40 })) {
    if (page.length === 0) break;
    for (const one of page as unknown as ScheduledStatus[]) {
      // toStatus can throw, for instance when a poll's end is no valid date and toISOString
      // rejects it. An entry without a result is skipped, so the others still show.
      const post = attempt(() => toStatus(one));
      if (post) found.push({ post, scheduledAt: one.scheduledAt });
    }
  }
  return found;
}

/** What the user has written for later. */
export function ScheduledPosts() {
  // Reading it from the snapshot subscribes this component, so a change made to it in the shared
  // state renders the page again and hands useLoaded a new value.
  const { reloadScheduledPosts } = useSnapshot(states);
  const {
    value: posts,
    state,
    error,
    reload,
  } = useLoaded<readonly ScheduledPost[]>(fetchScheduled, [], reloadScheduledPosts);
  // The whole entry is kept, not its id, so the sheet needn't find it in the list again.
  const { opened, open, close } = useOpened<ScheduledPost>();
  useTitle(t("Scheduled Posts"), "/sp");

  return (
    <PlainPage
      id="scheduled-posts-page"
      title={t("Scheduled Posts")}
      isLoading={state === "loading"}
      headerEnd={
        <MoreMenu>
          <MenuItem onClick={reload}>
            <Icon icon="refresh" /> <span>{t("Refresh")}</span>
          </MenuItem>
        </MoreMenu>
      }
    >
      {posts.length > 0 ? (
        <>
          {state === "error" && <FailedReload text={t("Unable to load posts")} onRetry={reload} />}
          <ul class="scheduled-posts">
            {posts.map((one) => (
              <li key={one.post.id}>
                <ScheduledPostPreview
                  status={one.post}
                  scheduledAt={one.scheduledAt}
                  onClick={() => open(one)}
                />
              </li>
            ))}
          </ul>
        </>
      ) : state === "error" && isMissing(error) ? (
        <p class="state">{t("Your server can't schedule posts.")}</p>
      ) : (
        <EmptyState
          state={state}
          reload={reload}
          emptyText={t("No scheduled posts.")}
          errorText={t("Unable to load posts")}
        />
      )}
      {opened && (
        <ModalSheet onClose={close}>
          <ScheduledPostSheet post={opened.post} scheduledAt={new Date(opened.scheduledAt)} onClose={close} />
        </ModalSheet>
      )}
    </PlainPage>
  );
}
