import { MenuItem } from "@szhsin/react-menu";
import { useEffect, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../../core/api/clients.ts";
import { Paginator } from "../../../core/api/paginator.ts";
import { t } from "../../../core/i18n/t.ts";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { Loader } from "../../../core/kit/Loader.tsx";
import { ViewportMenu } from "../../../core/kit/menus/ViewportMenu.tsx";
import { ModalSheet } from "../../../core/kit/sheets/ModalSheet.tsx";
import { useTitle } from "../../../core/kit/useTitle.ts";
import { type StoredStatus, states } from "../../../core/state/states.ts";
import { LatestRun } from "../../../core/util/latestRun.ts";
import { PlainPage } from "../PlainPage.tsx";
import { ScheduledPostPreview } from "./ScheduledPostPreview.tsx";
import { ScheduledPostSheet } from "./ScheduledPostSheet.tsx";
import { type ScheduledStatus, toStatus } from "./toStatus.ts";

interface ScheduledPost {
  post: StoredStatus;
  scheduledAt: string;
}

async function fetchScheduled(): Promise<ScheduledPost[]> {
  const { list } = clientApi().masto.v1.scheduledStatuses;
  const found: ScheduledPost[] = [];
  for await (const page of new Paginator(list.$raw, { limit: 40 })) {
    if (page.length === 0) break;
    const nowMs = Date.now();
    for (const one of page as unknown as ScheduledStatus[])
      found.push({ post: toStatus(one, nowMs), scheduledAt: one.scheduledAt });
  }
  return found;
}

/** What the user has written for later. */
export function ScheduledPosts() {
  const { reloadScheduledPosts } = useSnapshot(states);
  const [posts, setPosts] = useState<readonly ScheduledPost[]>([]);
  const [state, setState] = useState<"loading" | "default" | "error">("loading");
  const [open, setOpen] = useState<ScheduledPost>();
  const [runs] = useState(() => new LatestRun());
  useTitle(t("Scheduled Posts"), "/sp");

  async function load() {
    setState("loading");
    try {
      const found = await runs.run(fetchScheduled);
      if (!found) return;
      setPosts(found);
      setState("default");
    } catch {
      setState("error");
    }
  }
  useEffect(() => void load(), [reloadScheduledPosts]);

  const close = () => setOpen(undefined);
  return (
    <PlainPage
      id="scheduled-posts-page"
      title={t("Scheduled Posts")}
      isLoading={state === "loading"}
      headerEnd={
        <ViewportMenu
          align="end"
          menuButton={
            <button type="button" class="icon-btn">
              <Icon icon="more" size="l" alt={t("More")} />
            </button>
          }
        >
          <MenuItem onClick={() => void load()}>
            <Icon icon="refresh" /> <span>{t("Refresh")}</span>
          </MenuItem>
        </ViewportMenu>
      }
    >
      {posts.length > 0 ? (
        <ul class="scheduled-posts">
          {posts.map((one) => (
            <li key={one.post.id}>
              <ScheduledPostPreview
                status={one.post}
                scheduledAt={one.scheduledAt}
                onClick={() => setOpen(one)}
              />
            </li>
          ))}
        </ul>
      ) : (
        <p class="state" role={state === "error" ? "alert" : undefined}>
          {state === "loading" ? (
            <Loader />
          ) : state === "error" ? (
            t("Unable to load posts")
          ) : (
            t("No scheduled posts.")
          )}
        </p>
      )}
      {open && (
        <ModalSheet onClose={close}>
          <ScheduledPostSheet post={open.post} scheduledAt={new Date(open.scheduledAt)} onClose={close} />
        </ModalSheet>
      )}
    </PlainPage>
  );
}
