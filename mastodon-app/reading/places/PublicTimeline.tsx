import { MenuDivider } from "@szhsin/react-menu";
import { useMemo, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { PostPaginator } from "../../core/api/paginator.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { useParams } from "../../core/kit/links/router.tsx";
import { MenuLink } from "../../core/kit/menus/MenuLink.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import type { ColumnProps } from "../../core/start/screens.ts";
import { states } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { Restartable } from "../lists/Restartable.ts";
import { useLiveCallback } from "../lists/useLiveCallback.ts";
import { Timeline } from "../timeline/Timeline.tsx";
import {
  describeBarrier,
  fetchTimelinesAccess,
  isBarred,
  type TimelineAccess,
} from "./fetchTimelinesAccess.ts";
import { ServerMenuItems } from "./ServerMenuItems.tsx";

function createPublicSource(instance: string, isLocal: boolean, onAccess: (access: TimelineAccess) => void) {
  const { masto, authenticated, instance: shownInstance } = clientApi({ instance });
  const { list } = masto.v1.timelines.public;
  const isOwn = shownInstance === clientApi().instance;
  // Without it this software shows only what was written there.
  const remote = (!isLocal && isOwn && supportsFeature("@pixelfed/global-feed")) || undefined;
  const pages = new Restartable(
    () => new PostPaginator(list.$raw, { limit: 20, local: isLocal || undefined, remote }),
  );
  let access: TimelineAccess = "public";
  let newestID: string | undefined;
  return {
    async fetchItems(isFirst: boolean) {
      if (isFirst) {
        access = await fetchTimelinesAccess({
          feed: "liveFeeds",
          feedType: isLocal ? "local" : "remote",
          instance,
        });
        onAccess(access);
        if (isBarred(access, authenticated)) return { done: true, value: [] };
      }
      const { done, value = [] } = await pages.read(isFirst, (place) => place.next());
      if (isFirst && value[0]) newestID = value[0].id;
      for (const post of value) saveStatus(post, instance);
      return { done, value };
    },
    async checkForUpdates() {
      if (isBarred(access, authenticated)) return false;
      const [newest] = await list({ limit: 1, local: isLocal, sinceId: newestID });
      return Boolean(newest && newest.id !== newestID);
    },
  };
}

/** Everything public that a server knows, or only what its own people write. */
export function PublicTimeline({ columnMode, local, instance: given }: ColumnProps) {
  const params = useParams();
  const { instance } = clientApi({ instance: given ?? (columnMode ? undefined : params.instance) });
  const isLocal = Boolean(local);
  return <ServerTimeline key={`${instance} ${isLocal}`} instance={instance} isLocal={isLocal} />;
}

function ServerTimeline({ instance, isLocal }: { instance: string; isLocal: boolean }) {
  const { settings } = useSnapshot(states);
  const [access, setAccess] = useState<TimelineAccess>("public");
  const noteAccess = useLiveCallback(setAccess);
  const source = useMemo(() => createPublicSource(instance, isLocal, noteAccess), []);
  const title = isLocal
    ? t("Local timeline ({instance})", { instance })
    : t("Federated timeline ({instance})", { instance });
  const toRoute = (server: string) => `/${server}/p${isLocal ? "/l" : ""}`;
  useTitle(title, isLocal ? "/:instance?/p/l" : "/:instance?/p");

  return (
    <Timeline
      title={title}
      titleComponent={
        <h1>
          <b>{isLocal ? t("Local timeline") : t("Federated timeline")}</b>
          <small dir="ltr">{instance}</small>
        </h1>
      }
      id="public"
      instance={instance}
      emptyText={
        describeBarrier(access, clientApi({ instance }).authenticated) ?? t("No one has posted anything yet.")
      }
      errorText={t("Unable to load posts")}
      {...source}
      useItemID
      headerStart={false}
      boostsCarousel={settings.boostsCarousel}
      filterContext="public"
      headerEnd={
        <MoreMenu>
          <MenuLink to={isLocal ? `/${instance}/p` : `/${instance}/p/l`}>
            <Icon icon="transfer" /> <span>{isLocal ? t("Switch to Federated") : t("Switch to Local")}</span>
          </MenuLink>
          <MenuDivider />
          <ServerMenuItems instance={instance} toRoute={toRoute} />
        </MoreMenu>
      }
    />
  );
}
