/*
 * Answers a client's requests about notifications: flat and grouped lists, senders whose notices
 * are held back, the filter policy, dismissals, unread counts and read markers. Reading starts in
 * listNotices, which picks the viewer's entries out of the shared array world.notices and sorts
 * them newest first; grouping, sender requests and counts rely on that order. Accepting and
 * dismissing change that array or its entries in place, so the next read shows the result. Markers
 * are kept outside the world object, in a weak map keyed by it.
 */
import { Answer } from "../../shared/http.ts";
import { showAccount, toDate } from "../entities/account.ts";
import { showStatus } from "../entities/status.ts";
import { compareIds } from "../ids.ts";
import type { Notice } from "../types.ts";
import type { World } from "../world.ts";
import { type ApiRoutes, type Ask, answerPage, findActor, notFound, requireViewer, takePage } from "./ask.ts";

/**
 * Types that may share a group key. They are also the default for grouped_types in listGroups.
 */
const GROUPED = ["favourite", "reblog", "follow", "admin.sign_up"];
/**
 * Types that listNotices leaves out when the server's kind is older.
 */
const NEWER_TYPES = ["quote", "quoted_update", "added_to_collection", "collection_update", "annual_report"];

/**
 * Joins type, post id and a twelve-hour window counted from the epoch. A favourite of the post
 * with id 7 at 86,400,000 ms falls in window 2 and gets "favourite-7-2"; a follow has no post and
 * gets "follow-2". Windows are fixed, so two favourites a minute apart on either side of a
 * boundary land in different groups. The dismiss and accounts routes recompute this key to find
 * the members, so it must depend on nothing that changes between requests.
 */
function getGroupKey({ type, post, id, createdAtMs }: Notice, { server }: Ask): string {
  if (!GROUPED.includes(type)) return `ungrouped-${id}`;
  const halfDay = Math.floor(createdAtMs / 43_200_000);
  return [type, ...(post ? [server.getId(post)] : []), halfDay].join("-");
}

/**
 * With isFiltered false it gives the ordinary notices, with true those held back. Empty types or
 * exclude_types lists restrict nothing.
 */
function listNotices(ask: Ask, isFiltered = false): Notice[] {
  const viewer = requireViewer(ask).uri;
  const { input, world, server } = ask;
  const types = input.list("types");
  const excluded = input.list("exclude_types");
  const sender = input.text("account_id");
  // The filter below tests sender, not this address, so an undefined address would match no notice
  // instead of lifting the restriction.
  const from = sender ? server.getActorUri(sender) : undefined;
  // filter returns a new array, so the sort leaves the order of world.notices alone.
  return world.notices
    .filter(
      (notice) =>
        notice.to === viewer &&
        // Asked for somebody's, it gives those too that the policy holds back.
        (sender !== undefined || notice.isFiltered === isFiltered) &&
        !(types.length > 0 && !types.includes(notice.type)) &&
        !excluded.includes(notice.type) &&
        !(sender && notice.from !== from) &&
        !(server.kind.isOlder && NEWER_TYPES.includes(notice.type)) &&
        !world.getRelation(viewer, notice.from).blocking,
    )
    .sort((a, b) => compareIds(b.id, a.id));
}

/**
 * A notice without a post, or whose post is no longer in the world, is shown without a status.
 * Fields from describe are spread late and replace earlier ones of the same name.
 */
export function showNotice(ask: Ask, notice: Notice) {
  const { world, server } = ask;
  const post = notice.post ? world.posts.get(notice.post) : undefined;
  return {
    id: notice.id,
    type: notice.type,
    created_at: toDate(notice.createdAtMs),
    group_key: getGroupKey(notice, ask),
    account: showAccount(world, server, world.getActor(notice.from)),
    ...(post && { status: showStatus(ask, post) }),
    ...notice.describe?.(ask),
    ...showFallback(ask, notice),
  };
}

/** Words for a type that the client doesn't say it knows. */
function showFallback({ input }: Ask, { type }: Notice) {
  // An empty list means that the client said nothing about its types, so no fallback is added.
  // Otherwise an unlisted "annual_report" is named as "annual report".
  const known = input.list("supported_types");
  if (known.length === 0 || known.includes(type)) return {};
  const name = type.replaceAll("_", " ");
  return { fallback: { title: `<p>News of a kind that your app can't show: ${name}</p>`, summary: null } };
}

/** The groups whose newest member lies on the page; older members can open the same group again on the next one. */
function listGroups(ask: Ask) {
  const { world, server, input } = ask;
  // Presence is tested, not length, so a list that is sent but empty groups nothing.
  const grouped = input.has("grouped_types") ? input.list("grouped_types") : GROUPED;
  // Asking for a type outside GROUPED has no effect, because getGroupKey still gives it an
  // ungrouped key of its own.
  const getKey = (notice: Notice) =>
    grouped.includes(notice.type) ? getGroupKey(notice, ask) : `ungrouped-${notice.id}`;
  // Members are collected from the full list before paging, so notifications_count covers the
  // whole group and not just the part on this page. The lists stay newest first, which makes
  // members[0] the newest.
  const notices = listNotices(ask);
  const membersOf = new Map<string, Notice[]>();
  for (const notice of notices) {
    const key = getKey(notice);
    membersOf.set(key, [...(membersOf.get(key) ?? []), notice]);
  }
  // choose keeps a notice if no earlier one in the given list has its key. Keys A, B, A, C keep
  // the first, second and fourth, so limit counts groups and not single notices.
  const { page, headers } = takePage(ask, notices, {
    getId: ({ id }) => id,
    choose: (all) =>
      all.filter((notice, index) => all.findIndex((each) => getKey(each) === getKey(notice)) === index),
    limit: 40,
    longest: 80,
  });
  // The page holds one notice per group, and its first and last ids bound the range for onPage.
  // With a page from 90 down to 80, a group with members 90, 85 and 70 has 90 and 85 on the page
  // but a count of 3. On an empty page no group is built, so the empty fallbacks are not used.
  const [newest, oldest] = [page[0], page.at(-1)];
  const groups = page.map((notice) => {
    const members = membersOf.get(getKey(notice)) ?? [];
    const onPage = members.filter(
      ({ id }) => compareIds(id, newest?.id ?? "") <= 0 && compareIds(id, oldest?.id ?? "") >= 0,
    );
    return { notice, members, onPage, sample: members.slice(0, 8) };
  });
  // Accounts come from the samples of at most eight members, so each id in sample_account_ids has
  // its account in the answer. The sets list a person or post once even if several groups share
  // it.
  const people = new Set(groups.flatMap(({ sample }) => sample.map(({ from }) => from)));
  const posts = new Set(groups.flatMap(({ notice }) => notice.post ?? []));
  const body = {
    accounts: [...people].map((uri) => showAccount(world, server, world.getActor(uri))),
    statuses: [...posts].flatMap((uri) => {
      const post = world.posts.get(uri);
      return post ? [showStatus(ask, post)] : [];
    }),
    notification_groups: groups.map(({ notice, members, onPage, sample }) => ({
      group_key: getKey(notice),
      notifications_count: members.length,
      type: notice.type,
      most_recent_notification_id: members[0]?.id,
      page_min_id: onPage.at(-1)?.id,
      page_max_id: onPage[0]?.id,
      latest_page_notification_at: toDate(onPage[0]?.createdAtMs ?? notice.createdAtMs),
      sample_account_ids: sample.map(({ from }) => server.learnActor(world.getActor(from))),
      ...(notice.post && { status_id: server.getId(notice.post) }),
      ...notice.describe?.(ask),
      ...showFallback(ask, notice),
    })),
  };
  return new Answer(200, body, headers);
}

/**
 * What one sender has waiting. As listRequests builds it, notices is newest first and has at least
 * one entry.
 */
interface SenderRequest {
  from: string;
  notices: Notice[];
}

/**
 * A Map keeps the order of insertion, so senders come out ordered by their newest held notice.
 * Notices from A, B, A give A with two, then B with one.
 */
function listRequests(ask: Ask): SenderRequest[] {
  const bySender = new Map<string, Notice[]>();
  for (const notice of listNotices(ask, true))
    bySender.set(notice.from, [...(bySender.get(notice.from) ?? []), notice]);
  return [...bySender].map(([from, notices]) => ({ from, notices }));
}

function showRequest(ask: Ask, { from, notices }: SenderRequest) {
  // The list is newest first: its head gives updated_at and last_status, its tail created_at.
  const newest = notices[0];
  const post = newest?.post ? ask.world.posts.get(newest.post) : undefined;
  return {
    id: ask.server.learnActor(ask.world.getActor(from)),
    created_at: toDate(notices.at(-1)?.createdAtMs ?? 0),
    updated_at: toDate(newest?.createdAtMs ?? 0),
    notifications_count: String(notices.length),
    account: showAccount(ask.world, ask.server, ask.world.getActor(from)),
    last_status: post ? showStatus(ask, post) : null,
  };
}

/**
 * Accepting remembers the sender and releases the held notices into the ordinary list; dismissing
 * deletes them and leaves acceptedSenders alone.
 */
function answerRequests(ask: Ask, ids: string[], isAccepted: boolean) {
  const viewer = requireViewer(ask).uri;
  for (const id of ids) {
    const { uri } = findActor(ask, id);
    if (isAccepted) {
      // add returns the set itself, so the same line stores a new set or puts the existing one
      // back.
      const accepted = ask.world.acceptedSenders.get(viewer) ?? new Set<string>();
      ask.world.acceptedSenders.set(viewer, accepted.add(uri));
    }
    // The loop runs over a filtered copy, so splicing the original array skips no entry.
    for (const notice of ask.world.notices.filter(
      (each) => each.to === viewer && each.from === uri && each.isFiltered,
    )) {
      if (isAccepted) notice.isFiltered = false;
      else ask.world.notices.splice(ask.world.notices.indexOf(notice), 1);
    }
  }
  return {};
}

/**
 * The keys that the policy routes read and show; others in a request are ignored.
 */
const POLICY_KEYS = [
  "for_not_following",
  "for_not_followers",
  "for_new_accounts",
  "for_private_mentions",
  "for_limited_accounts",
  "for_bots",
];

/**
 * A key that was never set shows as "accept". Two senders with three and one held notices give 2
 * requests and 4 notifications.
 */
function showPolicy(ask: Ask) {
  const policy = ask.world.policies.get(requireViewer(ask).uri) ?? {};
  const requests = listRequests(ask);
  return {
    ...Object.fromEntries(POLICY_KEYS.map((key) => [key, policy[key] ?? "accept"])),
    summary: {
      pending_requests_count: requests.length,
      pending_notifications_count: requests.reduce((sum, { notices }) => sum + notices.length, 0),
    },
  };
}

/**
 * A partial update: a key that is missing or empty keeps its earlier value.
 */
function changePolicy(ask: Ask) {
  const viewer = requireViewer(ask).uri;
  const given = POLICY_KEYS.flatMap((key) => {
    const value = ask.input.text(key);
    return value ? [[key, value]] : [];
  });
  ask.world.policies.set(viewer, { ...ask.world.policies.get(viewer), ...Object.fromEntries(given) });
  return showPolicy(ask);
}

/**
 * How far the viewer has read in one timeline; version rises by one with each save.
 */
interface Marker {
  last_read_id: string;
  version: number;
  updated_at: string;
}
/**
 * From viewer to timeline name to marker. The weak map lets the markers go when their world does.
 */
const markersOf = new WeakMap<World, Map<string, Record<string, Marker>>>();

/**
 * Returns the stored record itself, so what a caller writes into it is kept.
 */
function getMarkers(ask: Ask): Record<string, Marker> {
  const all = markersOf.get(ask.world) ?? new Map<string, Record<string, Marker>>();
  markersOf.set(ask.world, all);
  const viewer = requireViewer(ask).uri;
  const markers = all.get(viewer) ?? {};
  all.set(viewer, markers);
  return markers;
}

/**
 * Removes the viewer's notices that match, held-back ones included, since isFiltered isn't looked
 * at. The filtered copy keeps the loop steady while the array shrinks.
 */
const dismiss = (ask: Ask, isMeant: (notice: Notice) => boolean) => {
  const viewer = requireViewer(ask).uri;
  for (const notice of ask.world.notices.filter((each) => each.to === viewer && isMeant(each))) {
    ask.world.notices.splice(ask.world.notices.indexOf(notice), 1);
  }
  return {};
};

export const notificationRoutes: ApiRoutes = {
  "GET /api/v1/notifications": (ask) =>
    answerPage(ask, listNotices(ask), {
      getId: ({ id }) => id,
      show: (notice) => showNotice(ask, notice),
      limit: 40,
      longest: 80,
    }),
  "GET /api/v2/notifications": listGroups,
  "GET /api/v1/notifications/unread_count": (ask) => countUnread(ask),
  "GET /api/v2/notifications/unread_count": (ask) => countUnread(ask),
  "GET /api/v1/notifications/requests": (ask) =>
    answerPage(ask, listRequests(ask), {
      // The id is the sender's account id, while the list is ordered by newest held notice, so
      // these ids don't follow the order of the list.
      getId: ({ from }) => ask.server.learnActor(ask.world.getActor(from)),
      show: (request) => showRequest(ask, request),
      limit: 40,
      longest: 80,
      byPlace: true,
    }),
  "GET /api/v1/notifications/requests/merged": () => ({ merged: true }),
  "GET /api/v1/notifications/requests/:id": (ask) => {
    // A request has the id of its sender's account, as showRequest gives it out. A sender with
    // nothing held back is not found.
    const from = ask.server.getActorUri(ask.params.id ?? "");
    const request = listRequests(ask).find((each) => each.from === from);
    if (!request) throw notFound();
    return showRequest(ask, request);
  },
  "POST /api/v1/notifications/requests/accept": (ask) => answerRequests(ask, ask.input.list("id"), true),
  "POST /api/v1/notifications/requests/dismiss": (ask) => answerRequests(ask, ask.input.list("id"), false),
  "POST /api/v1/notifications/requests/:id/accept": (ask) => answerRequests(ask, [ask.params.id ?? ""], true),
  "POST /api/v1/notifications/requests/:id/dismiss": (ask) =>
    answerRequests(ask, [ask.params.id ?? ""], false),
  "GET /api/v2/notifications/policy": showPolicy,
  "PATCH /api/v2/notifications/policy": changePolicy,
  "PUT /api/v2/notifications/policy": changePolicy,
  "POST /api/v1/notifications/clear": (ask) => dismiss(ask, () => true),
  "POST /api/v1/notifications/:id/dismiss": (ask) => dismiss(ask, ({ id }) => id === ask.params.id),
  "POST /api/v2/notifications/:key/dismiss": (ask) =>
    dismiss(ask, (notice) => getGroupKey(notice, ask) === ask.params.key),
  "GET /api/v2/notifications/:key/accounts": (ask) =>
    listNotices(ask)
      .filter((notice) => getGroupKey(notice, ask) === ask.params.key)
      .map(({ from }) => showAccount(ask.world, ask.server, ask.world.getActor(from))),
  "GET /api/v1/notifications/:id": (ask) => {
    // Searches both lists, so a held-back notice can be opened by its id too.
    const notice = [...listNotices(ask), ...listNotices(ask, true)].find(({ id }) => id === ask.params.id);
    if (!notice) throw notFound();
    return showNotice(ask, notice);
  },
  "GET /api/v1/markers": (ask) => {
    const markers = getMarkers(ask);
    return Object.fromEntries(
      ask.input.list("timeline").flatMap((name) => (markers[name] ? [[name, markers[name]]] : [])),
    );
  },
  "POST /api/v1/markers": (ask) => {
    const markers = getMarkers(ask);
    const changed: Record<string, Marker> = {};
    for (const name of ["home", "notifications"]) {
      // A timeline that isn't in the request keeps its marker and is left out of the answer. The
      // first save gets version 1, from 0 + 1.
      const lastReadId = ask.input.record(name)?.last_read_id;
      if (lastReadId === undefined) continue;
      const marker = {
        last_read_id: String(lastReadId),
        version: (markers[name]?.version ?? 0) + 1,
        updated_at: toDate(Date.now()),
      };
      markers[name] = marker;
      changed[name] = marker;
    }
    return changed;
  },
};

/**
 * Counts ids strictly after the marker, so the marked notice itself is read. The filters of
 * listNotices apply here as well.
 */
function countUnread(ask: Ask) {
  const lastRead = getMarkers(ask).notifications?.last_read_id ?? "";
  return { count: listNotices(ask).filter(({ id }) => compareIds(id, lastRead) > 0).length };
}
