import { beginAccounts } from "../../accounts/firstAccounts.ts";
import { i18nReady } from "../../i18n/interfaceLanguage.ts";
import { localStorageService, openingFeed } from "../../services/singletons.ts";
import { expectFirstNotes } from "../../services/util/firstNotes.ts";

async function start(): Promise<void> {
  if (window.location.pathname === "/") {
    expectFirstNotes();
    const account = localStorageService.getCurrentAccount();
    if (account) openingFeed.begin(account.pubkey);
  }
  const settingsReady = localStorageService.hydrate().catch((error: unknown) => {
    console.error("[main] storage hydrate failed:", error);
  });
  await Promise.all([i18nReady, settingsReady]);
  beginAccounts();
}

let session: Promise<void> | undefined;

/** Logs in, once, and looks for the first notes: that can begin while the code of the screens is still on its way. */
export function startSession(): Promise<void> {
  session ??= start();
  return session;
}
