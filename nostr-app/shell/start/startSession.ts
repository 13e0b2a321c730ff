import { beginAccounts } from "../../accounts/firstAccounts.ts";
import { i18nReady } from "../../i18n/interfaceLanguage.ts";
import { findRepostTarget } from "../../providers/hooks/useRepostTarget.ts";
import { FIRST_SCREEN } from "../../services/client/openingFeed.ts";
import { isRepostEvent } from "../../services/events/references.ts";
import { localStorageService, openingFeed } from "../../services/singletons.ts";
import { fireAndForget } from "../../services/util/fireAndForget.ts";
import { afterFirstNotes, expectFirstNotes } from "../../services/util/firstNotes.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";

/** So long the first drawing waits for the account's stored lists: with them it needn't be done again. */
const LISTS_TIME_LIMIT_MS = 100;

function findOpeningReader(): string | undefined {
  const account = localStorageService.getCurrentAccount();
  const { feedType = "following" } = (account && localStorageService.getFeedInfo(account.pubkey)) ?? {};
  return feedType === "following" ? account?.pubkey : undefined;
}

async function start(): Promise<void> {
  const isFeedFirst = window.location.pathname === "/";
  if (isFeedFirst) expectFirstNotes();
  const reader = isFeedFirst ? findOpeningReader() : undefined;
  if (reader) openingFeed.begin(reader);
  const settingsReady = localStorageService.hydrate().catch((error: unknown) => {
    console.error("[main] storage hydrate failed:", error);
  });
  await Promise.all([i18nReady, settingsReady]);
  const { lists } = beginAccounts();
  if (reader) {
    void openingFeed.find(reader).then((feed) => {
      lists.showFound(feed?.ownLists ?? []);
      for (const note of feed?.notes.slice(0, FIRST_SCREEN) ?? []) {
        if (isRepostEvent(note)) fireAndForget(() => findRepostTarget(note));
      }
    });
    void afterFirstNotes().then(openingFeed.end);
  }
  // The login takes a few steps more, but no time.
  await new Promise((resolve) => setTimeout(resolve));
  await withTimeLimit(lists.untilStoredShown(), LISTS_TIME_LIMIT_MS).catch(() => {});
}

let session: Promise<void> | undefined;

/** Logs in, once, and looks for the first notes: that can begin while the code of the screens is still on its way. */
export function startSession(): Promise<void> {
  session ??= start();
  return session;
}
