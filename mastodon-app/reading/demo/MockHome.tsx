import { useEffect, useMemo } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import { ComposeButton } from "../../core/shell/ComposeButton.tsx";
import { NavMenu } from "../../core/shell/navigation/NavMenu.tsx";
import { Shortcuts } from "../../core/shell/shortcuts/Shortcuts.tsx";
import { holdShortcuts } from "../../core/state/settings.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { StatusView } from "../post/StatusView.tsx";
import "../timeline/Timeline.css";
import { SAMPLE_POSTS } from "./samplePosts.ts";

const STEP_MS = 15 * 60_000;

const DEMO_SHORTCUTS = [
  { type: "following", id: "home" },
  { type: "notifications", id: "notifications" },
  { type: "search", id: "search" },
  { type: "bookmarks", id: "bookmarks" },
  { type: "trending", id: "trending" },
];

/** Servers write "created_at" where the client reads "createdAt". */
function toCamelCase(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(toCamelCase);
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, one]) => [
      key.replace(/_([a-z])/g, (_match, letter: string) => letter.toUpperCase()),
      toCamelCase(one),
    ]),
  );
}

/** The samples as if they had just come, one every quarter of an hour. */
export function prepareSamples(nowMs: number): (StoredStatus & { _instance: string })[] {
  const posts = toCamelCase(JSON.parse(SAMPLE_POSTS)) as StoredStatus[];
  return posts.map((post, index) => ({
    ...post,
    _instance: new URL(post.account.url).host,
    createdAt: new Date(nowMs - index * STEP_MS).toISOString(),
  }));
}

/** The home timeline with sample posts, for people without an account. */
export function MockHome() {
  useTitle(t("Home"), "/");
  const posts = useMemo(() => prepareSamples(Date.now()), []);

  useEffect(() => {
    const release = holdShortcuts();
    const { shortcuts, settings } = states;
    const { shortcutsViewMode } = settings;
    states.shortcuts = DEMO_SHORTCUTS;
    settings.shortcutsViewMode = "tab-menu-bar";
    return () => {
      states.shortcuts = shortcuts;
      settings.shortcutsViewMode = shortcutsViewMode;
      release();
    };
  }, []);

  return (
    <>
      <div id="home-page" class="deck-container" tabIndex={-1}>
        <div class="timeline-deck deck">
          <header class="deck-head header-grid">
            <div class="header-side">
              <NavMenu />
            </div>
            <h1>{t("Home")}</h1>
            <div class="header-side">
              <Link to="/notifications" class="button plain icon-btn">
                <Icon icon="notification" size="l" alt={t("Notifications")} />
              </Link>
            </div>
          </header>
          <main>
            <ul class="timeline">
              {posts.map((post) => (
                <li key={post.id} class="timeline-item">
                  <StatusView status={post} instance={post._instance} allowFilters={false} />
                </li>
              ))}
            </ul>
          </main>
        </div>
      </div>
      <ComposeButton />
      <Shortcuts />
    </>
  );
}
