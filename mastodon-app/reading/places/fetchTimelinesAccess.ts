import type { mastodon } from "masto";
import { type ApiClient, clientApi } from "../../core/api/clients.ts";
import type { InstanceConfiguration, InstanceInfo } from "../../core/api/instance.ts";
import { t } from "../../core/i18n/t.ts";
import { store } from "../../core/storage/store.ts";
import { isRecord } from "../../core/util/isRecord.ts";

export type TimelineAccess = "public" | "authenticated" | "disabled";

type Feed = "liveFeeds" | "hashtagFeeds";
type FeedType = "local" | "remote";

/** Newer servers say who may read which of their timelines. */
interface StoredInstance extends Omit<InstanceInfo, "configuration"> {
  configuration?: InstanceConfiguration & { timelinesAccess?: Partial<Record<Feed, unknown>> };
}

/** Servers that exist only to try how the client takes a refusal. */
const TRIAL_SERVERS = new Map<string, TimelineAccess>([
  ["disabled.example", "disabled"],
  ["authenticated.example", "authenticated"],
]);

const isAccess = (value: unknown): value is TimelineAccess =>
  value === "public" || value === "authenticated" || value === "disabled";

const isInstance = (value: unknown): value is StoredInstance => isRecord(value);

/** Any link can lead to a stranger's server. Stored, its answer could take the room that sign-ins and unsent words need. */
const answers = new Map<string, StoredInstance>();

/** What is known of a server, asked for anew while it lacks the access to its timelines, or when that isn't believed. */
export async function getInstanceWithTimelinesAccess(
  { masto }: Pick<ApiClient, "masto">,
  instance: string,
  isDoubted = false,
): Promise<StoredInstance | undefined> {
  const domain = instance.toLowerCase();
  const known = answers.get(domain) ?? store.local.getJSON("instances", isRecord)?.[domain];
  if (!isDoubted && isInstance(known) && known.configuration?.timelinesAccess) return known;
  const fetched: mastodon.v2.Instance | undefined = await masto.v2.instance.fetch().catch(() => undefined);
  if (!isInstance(fetched)) return isInstance(known) ? known : undefined;
  answers.set(domain, fetched);
  return fetched;
}

/** Whether a server lets one read a kind of timeline. What it doesn't say is open. Never fails. */
export async function fetchTimelinesAccess(request: {
  feed: Feed;
  feedType: FeedType;
  instance?: string;
}): Promise<TimelineAccess> {
  const { client, instance, authenticated } = clientApi({ instance: request.instance });
  const trial = TRIAL_SERVERS.get(instance);
  if (trial) return trial;
  const read = async (isDoubted: boolean): Promise<TimelineAccess> => {
    const info = await getInstanceWithTimelinesAccess(client, instance, isDoubted).catch(() => undefined);
    const feeds = info?.configuration?.timelinesAccess?.[request.feed];
    const access = isRecord(feeds) ? feeds[request.feedType] : undefined;
    return isAccess(access) ? access : "public";
  };
  const access = await read(false);
  // What was closed may be open by now.
  return isBarred(access, authenticated) ? read(true) : access;
}

/** Whether a page can't read a timeline, given the access and whether it is signed in there. */
export const isBarred = (access: TimelineAccess, authenticated: boolean): boolean =>
  access === "disabled" || (access === "authenticated" && !authenticated);

/** Why there is nothing to read; nothing when one may. */
export function describeBarrier(access: TimelineAccess, authenticated: boolean): string | undefined {
  if (access === "disabled") return t("This timeline is disabled on this server.");
  return isBarred(access, authenticated) ? t("Login required to see posts from this server.") : undefined;
}
