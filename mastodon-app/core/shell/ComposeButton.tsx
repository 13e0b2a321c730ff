import { MenuDivider, MenuItem } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { useRef, useState } from "preact/hooks";
import { useHotkeys } from "react-hotkeys-hook";
import { useSnapshot } from "valtio";
import { clientApi } from "../api/clients.ts";
import { lacksScheduling } from "../api/scheduling.ts";
import { statusPeek } from "../content/statusPeek.ts";
import { t } from "../i18n/t.ts";
import { hasDate, niceDateTime } from "../kit/dates/niceDateTime.ts";
import { RelativeTime } from "../kit/dates/RelativeTime.tsx";
import { pulse } from "../kit/haptics.ts";
import { Icon } from "../kit/icons/Icon.tsx";
import { AnchoredMenu } from "../kit/menus/AnchoredMenu.tsx";
import { DirectionalSubMenu } from "../kit/menus/DirectionalSubMenu.tsx";
import { MenuLink } from "../kit/menus/MenuLink.tsx";
import { isSheetOpen } from "../kit/sheets/sheetStack.ts";
import { useLongPress } from "../kit/useLongPress.ts";
import { fetchRecentOwnPosts } from "../start/fetchRecentOwnPosts.ts";
import type { ComposeRequest } from "../state/sheetRequests.ts";
import { states } from "../state/states.ts";
import { getCurrentAccountID } from "../storage/accounts.ts";
import { openComposeWindow, prepareComposeOpen, showCompose } from "./openComposer.ts";
import "./ComposeButton.css";

const DAY_MS = 86_400_000;

/** What the open page suggests to write, when exactly one page is open. */
function readOffer(): ComposeRequest | undefined {
  if (states.settings.shortcutsViewMode === "multi-column") return undefined;
  const [offer, ...others] = document.querySelectorAll<HTMLDataElement>("data.compose-data");
  return offer && others.length === 0 ? JSON.parse(offer.value) : undefined;
}

function open(isWindow: boolean): void {
  if (states.composerState.minimized) {
    states.composerState.minimized = false;
    prepareComposeOpen();
    return;
  }
  const offer = readOffer();
  if (isWindow && openComposeWindow(offer ?? {})) return;
  prepareComposeOpen();
  states.showCompose = offer ?? true;
}

function RecentPost({ post }: { post: mastodon.v1.Status }) {
  const date = new Date(post.createdAt);
  const isFresh = Date.now() - date.getTime() < DAY_MS;
  return (
    <MenuItem className="recent-post" onClick={() => showCompose({ replyToStatus: post })}>
      <span class="clip" dir="auto">
        {statusPeek(post)}
      </span>
      <small class="insignificant">
        {isFresh && (
          <>
            <RelativeTime datetime={date} format="micro" /> ‒{" "}
          </>
        )}
        {hasDate(date) && (
          <time dateTime={date.toISOString()} title={date.toLocaleString()}>
            {niceDateTime(date)}
          </time>
        )}
      </small>
    </MenuItem>
  );
}

/** Starts a post. A long press, or the other mouse button, offers the newest ones to continue. */
export function ComposeButton() {
  const { composerState } = useSnapshot(states);
  const { minimized, publishing, publishingError } = composerState;
  const button = useRef<HTMLButtonElement>(null);
  const [isMenuOpen, setMenuOpen] = useState(false);
  const [posts, setPosts] = useState<mastodon.v1.Status[]>([]);
  const [isLoading, setLoading] = useState(false);

  async function openMenu() {
    setMenuOpen(true);
    const id = getCurrentAccountID();
    if (!id) return;
    setLoading(true);
    await fetchRecentOwnPosts(clientApi().masto, id).then(setPosts, () => {});
    setLoading(false);
  }
  const longPress = useLongPress(openMenu);

  useHotkeys("*", (event) => {
    const { key, shiftKey, metaKey, ctrlKey, altKey } = event;
    if (key.toLowerCase() !== "c" || metaKey || ctrlKey || altKey || isSheetOpen()) return;
    // The letter would end up in the field that opens.
    event.preventDefault();
    open(shiftKey);
  });

  function handleClick({ shiftKey }: MouseEvent) {
    pulse("light");
    open(shiftKey);
  }

  const className = [minimized && "min", publishing && "loading", publishingError && "error"];
  return (
    <>
      <button
        ref={button}
        type="button"
        id="compose-button"
        data-behind-sheets
        class={className.filter(Boolean).join(" ") || undefined}
        onClick={handleClick}
        onContextMenu={(event) => {
          event.preventDefault();
          void openMenu();
        }}
        {...longPress}
      >
        <Icon icon="quill" size="xl" alt={t("Compose")} />
      </button>
      <AnchoredMenu
        isOpen={isMenuOpen}
        anchorRef={button}
        onClose={() => setMenuOpen(false)}
        containerProps={{ style: { zIndex: 19 } }}
        direction="top"
        submenuOpenDelay={600}
        gap={8}
      >
        {!lacksScheduling() && (
          <>
            <MenuLink to="/sp">
              <Icon icon="schedule" size="l" />
              <span>{t("Scheduled Posts")}</span>
            </MenuLink>
            <MenuDivider />
          </>
        )}
        <DirectionalSubMenu
          align="end"
          direction="top"
          shift={-8}
          disabled={isLoading || posts.length === 0}
          label={
            <>
              <Icon icon="comment" size="l" />
              {t("Add to thread")}
              {isLoading && "…"}
            </>
          }
        >
          {posts.map((post) => (
            <RecentPost key={post.id} post={post} />
          ))}
        </DirectionalSubMenu>
      </AnchoredMenu>
    </>
  );
}
