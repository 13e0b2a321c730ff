import { askEarly } from "../api/earlyAnswers.ts";
import { type AccountRecord, getAccounts, getCurrentAccount } from "../storage/accounts.ts";
import { local } from "../storage/keyValueStorage.ts";
import { takeUpTab } from "../storage/tabCopy.ts";
import { isRecord } from "../util/isRecord.ts";
import { serverURL } from "../util/serverURL.ts";
import { HOME_PAGE_SIZE } from "./earlyHomePage.ts";
import { watchStart } from "./watchStart.ts";

/** A desk of columns may do without the timeline, and some servers want to be asked for it in another way. */
function hasHomeTimeline({ info, instanceURL }: AccountRecord): boolean {
  const mode = local.getJSON("settings-shortcutsViewMode", isRecord)?.[`${info.id}@${instanceURL}`];
  const server = local.getJSON("instances", isRecord)?.[instanceURL];
  return mode !== "multi-column" && !(isRecord(server) && /pixelfed/i.test(String(server.version)));
}

/**
 * A script of its own that stands in the page's head: it asks for what the first posts need while the client's code is
 * still on its way.
 */
function askForFirstPosts(): void {
  // An address with a wish may change who is signed in.
  if (location.search) return;
  const current = getCurrentAccount();
  const account = current?.accessToken ? current : getAccounts().find(({ accessToken }) => accessToken);
  if (!account?.accessToken) return;
  const { instanceURL, accessToken } = account;
  const server = instanceURL.trim().toLowerCase();
  const ask = (path: string) => askEarly(`${serverURL(server)}/api/${path}`, accessToken);
  if (hasHomeTimeline(account)) ask(`v1/timelines/home?limit=${HOME_PAGE_SIZE}`);
  ask("v1/preferences");
  ask("v2/instance");
}

watchStart();
// It may say whom the tab speaks for.
takeUpTab();
askForFirstPosts();
