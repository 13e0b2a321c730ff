import type { mastodon } from "masto";
import { subscribeKey } from "valtio/utils";
import { type Api, clientApi } from "../api/clients.ts";
import { noteStreamed } from "../api/newestAccounts.ts";
import { filterStatuses } from "../content/filters.ts";
import { type States, states } from "../state/states.ts";
import { saveStatus } from "../state/statuses.ts";
import { wait } from "../util/wait.ts";

const STREAM_DELAY_MS = 3000;
const POLL_INTERVAL_MS = 20_000;
/** So long a server's list may lack what its stream has told. */
const LAG_MS = 5000;
/** Asked for when the newest one is hidden: others may have come just before it. */
const LOOK_BACK_COUNT = 20;

/**
 * The newest follow request that has been noticed. It isn't on the notifications page, so it stays newer than all
 * that was seen there, and would set the mark with every check.
 */
let noticedRequest: string | undefined;
/** The newest notification of any other kind that this page has heard of */
let newestHeard: { id: string; atMs: number } | undefined;

/** Ids count up; some servers write them with letters, all of one length. */
const isNewer = (id: string, other: string) =>
  (id.length - other.length || (id > other ? 1 : -1)) > 0 && id !== other;

/** Whether the user's filters keep its post out of the list: then it is no news either. */
function isHidden({ status }: mastodon.v1.Notification): boolean {
  const post = status?.reblog ?? status;
  return Boolean(post) && filterStatuses(post && [post], "notifications").length === 0;
}

/**
 * Whoever shows notifications, this page or another tab, has shown them up to the newest of its list. What was heard of
 * before that was asked for and isn't in it has been taken back.
 */
function noteShown(last: States["notificationsLast"]): void {
  if (!last) return;
  const { id, askedAtMs = 0 } = last;
  states.notificationsShowNew =
    newestHeard !== undefined && isNewer(newestHeard.id, id) && newestHeard.atMs > askedAtMs - LAG_MS;
}

/**
 * Sets the mark of new notifications when there are some: by the server's stream, else by asking. Gives what ends it.
 */
export function watchNotifications(): () => void {
  const api = clientApi();
  let isStopped = false;
  let isChecking = false;
  let polls: ReturnType<typeof setInterval> | undefined;
  let missed: ReturnType<typeof setTimeout> | undefined;
  let subscription: mastodon.streaming.Subscription | undefined;

  async function poll(): Promise<void> {
    if (isChecking) return;
    isChecking = true;
    await checkNotifications(api, true);
    isChecking = false;
    // At the first visit the client learns late that the server streams.
    if (isStopped || subscription || !api.client.canStream) return;
    clearInterval(polls);
    void follow();
  }

  async function listen(): Promise<void> {
    subscription = api.streaming?.user.notification.subscribe();
    for await (const event of subscription ?? []) {
      if (isStopped) return;
      if (event.event === "notification") {
        if (isHidden(event.payload)) continue;
        noteNotification(event.payload, api.instance);
      }
      states.notificationsShowNew = true;
    }
  }

  /** A stream that ends or never begins makes room for asking. */
  async function follow(): Promise<void> {
    // Until the stream is open, news goes past it.
    missed = setTimeout(poll, STREAM_DELAY_MS);
    await listen().catch(() => {});
    if (!isStopped) polls = setInterval(poll, POLL_INTERVAL_MS);
  }

  async function run(): Promise<void> {
    await checkNotifications(api, false);
    if (api.client.canStream && !isStopped) await wait(STREAM_DELAY_MS);
    if (isStopped) return;
    if (api.client.canStream) await follow();
    else polls = setInterval(poll, POLL_INTERVAL_MS);
  }

  void run();
  const stopNoting = subscribeKey(states, "notificationsLast", noteShown);
  return () => {
    isStopped = true;
    stopNoting();
    clearInterval(polls);
    clearTimeout(missed);
    subscription?.unsubscribe();
  };
}

function noteNotification(notification: mastodon.v1.Notification, instance: string): void {
  const { id, type, status } = notification;
  noteStreamed(notification, instance);
  if (type === "follow_request") noticedRequest = id;
  else newestHeard = { id, atMs: Date.now() };
  if (status) saveStatus(status, instance, { skipThreading: true });
}

async function checkNotifications(api: Api, isPoll: boolean): Promise<void> {
  const last = states.notificationsLast;
  // A check that fails has found nothing; the next one may.
  const newest = last ? await fetchNewest(api, last.id).catch(() => undefined) : undefined;
  // Somebody has looked at the list meanwhile: the next check tells what is new to them.
  const isOutdated = () => states.notificationsLast?.id !== last?.id;
  if (!newest || newest.id === noticedRequest || isOutdated()) return;
  if (newest.type === "follow_request") noticedRequest = newest.id;
  else newestHeard = { id: newest.id, atMs: Date.now() };
  if (isPoll) {
    states.notificationsShowNew = true;
    return;
  }
  // Another client may have shown them already.
  const markers = await api.masto.v1.markers.fetch({ timeline: ["notifications"] }).catch(() => undefined);
  if (isOutdated()) return;
  states.notificationsShowNew = markers?.notifications?.lastReadId !== newest.id;
}

async function fetchNewest({ masto }: Api, sinceId: string): Promise<mastodon.v1.Notification | undefined> {
  const ask = (limit: number) => masto.v1.notifications.list({ limit, sinceId: sinceId || undefined });
  const [newest] = await ask(1);
  if (!newest || !isHidden(newest)) return newest;
  return (await ask(LOOK_BACK_COUNT)).find((notification) => !isHidden(notification));
}
