/*
 * Keeps posts that are to go out later, in one list per world, and answers the routes that list,
 * show, move and cancel them. An entry comes in through schedulePost or addScheduled, waits in
 * memory until publishDue finds it due, and is then handed to createPost. Nothing here runs on a
 * timer, so publishDue has to be called for anything to be sent. The routes look entries up by
 * owner as well as id, so somebody else's entry counts as not found.
 */
import { toDate } from "../entities/account.ts";
import { showMedia } from "../entities/status.ts";
import { createPost, type PostDraft } from "../posting.ts";
import type { World } from "../world.ts";
import { ApiError, type ApiRoutes, type Ask, answerPage, notFound, requireViewer } from "./ask.ts";

interface Scheduled {
  id: string;
  owner: string;
  atMs: number;
  draft: PostDraft;
  params: Record<string, unknown>;
}

const SHORTEST_WAIT_MS = 5 * 60_000;

const scheduledOf = new WeakMap<World, Scheduled[]>();

/**
 * Hands out the live array, which callers push to and splice; a copy would lose their changes.
 */
function getScheduled(world: World): Scheduled[] {
  const list = scheduledOf.get(world) ?? [];
  scheduledOf.set(world, list);
  return list;
}

function show({ server }: Ask, { id, atMs, draft, params }: Scheduled) {
  return {
    id,
    scheduled_at: toDate(atMs),
    params: {
      in_reply_to_id: null,
      poll: null,
      ...params,
      text: draft.text,
      sensitive: draft.isSensitive ?? false,
      spoiler_text: draft.spoilerText ?? "",
      visibility: draft.visibility ?? "public",
      language: draft.language ?? null,
      application_id: 1,
      idempotency: null,
      with_rate_limit: false,
    },
    media_attachments: draft.media?.map((media) => showMedia(server, media)) ?? [],
  };
}

export function readTime({ input }: Ask): number {
  // An unreadable date parses to NaN, for which any comparison is false, so the negated test below
  // refuses it too. The real minimum is 300,000 - 5,000 = 295,000 ms from now.
  const atMs = Date.parse(input.text("scheduled_at") ?? "");
  // A few seconds are lost on the way.
  if (!(atMs > Date.now() + SHORTEST_WAIT_MS - 5000)) {
    throw new ApiError(422, "Validation failed: Scheduled at The scheduled date must be in the future");
  }
  return atMs;
}

/**
 * Takes atMs as given; the minimum wait is checked in readTime.
 */
export function addScheduled(world: World, scheduled: Omit<Scheduled, "id">): Scheduled {
  const added = { ...scheduled, id: world.createId() };
  getScheduled(world).push(added);
  return added;
}

export function schedulePost(ask: Ask, draft: PostDraft) {
  const { input, world } = ask;
  const params = { ...input.all(), media_ids: input.list("media_ids") };
  return show(ask, addScheduled(world, { owner: draft.author, atMs: readTime(ask), draft, params }));
}

function find(ask: Ask): Scheduled {
  const owner = requireViewer(ask).uri;
  const found = getScheduled(ask.world).find((each) => each.id === ask.params.id && each.owner === owner);
  if (!found) throw notFound();
  return found;
}

/** Sends what is due; a test can pass a later time. */
export function publishDue(world: World, nowMs = Date.now()): void {
  const all = getScheduled(world);
  // filter builds a separate array, so splicing `all` does not disturb the loop. The entry leaves
  // the list before createPost runs, so one that throws is not tried again by the next call.
  for (const scheduled of all.filter(({ atMs }) => atMs <= nowMs)) {
    all.splice(all.indexOf(scheduled), 1);
    createPost(world, scheduled.draft);
  }
}

export const scheduledRoutes: ApiRoutes = {
  "GET /api/v1/scheduled_statuses": (ask) => {
    const owner = requireViewer(ask).uri;
    const own = getScheduled(ask.world).filter((each) => each.owner === owner);
    return answerPage(ask, own.reverse(), { getId: ({ id }) => id, show: (each) => show(ask, each) });
  },
  "GET /api/v1/scheduled_statuses/:id": (ask) => show(ask, find(ask)),
  "PUT /api/v1/scheduled_statuses/:id": (ask) => {
    const scheduled = find(ask);
    // readTime throws before the assignment, so a refused time leaves the old one in place.
    scheduled.atMs = readTime(ask);
    return show(ask, scheduled);
  },
  "DELETE /api/v1/scheduled_statuses/:id": (ask) => {
    const scheduled = find(ask);
    const all = getScheduled(ask.world);
    all.splice(all.indexOf(scheduled), 1);
    return {};
  },
};
