/*
 * Handles media uploads, posting preferences, push subscriptions, reports and embeds. An upload is
 * stored, measured and put into world.media under a new id, by which the later media routes find
 * it for its owner. Its readyAtMs sets the status code: while that time lies ahead, the client
 * learns that processing goes on. Subscriptions are kept per access token in a weak map keyed by
 * the world. Reports and embeds are put together for the answer and not kept here.
 */
import { Answer } from "../../shared/http.ts";
import { showAccount, toDate } from "../entities/account.ts";
import { showMedia } from "../entities/status.ts";
import { measurePicture, storeFile } from "../media.ts";
import type { Media } from "../types.ts";
import type { World } from "../world.ts";
import {
  ApiError,
  type ApiRoutes,
  type Ask,
  findActor,
  notFound,
  requireScope,
  requireViewer,
} from "./ask.ts";
import { VAPID_KEY } from "./oauth.ts";

/** Films and sounds take the server a moment. */
const PROCESSING_MS = 400;

/**
 * "0.5,-0.25" gives x 0.5 and y -0.25. A missing or unreadable part becomes 0, so "abc,1" gives 0
 * and 1. Values are not limited to a range.
 */
function readFocus(text = "0,0") {
  const [x = 0, y = 0] = text.split(",").map((part) => Number(part) || 0);
  return { x, y };
}

async function upload(ask: Ask) {
  const owner = requireViewer(ask).uri;
  const file = ask.input.file("file");
  if (!file) throw new ApiError(422, "Validation failed: File can't be blank");
  // "image/png" gives "image". An empty or other type is refused before anything is stored.
  const [kind = ""] = file.type.split("/");
  if (!["image", "video", "audio"].includes(kind)) {
    throw new ApiError(422, "Validation failed: File content type is invalid, File is invalid");
  }
  const stored = await storeFile(file);
  // Pictures are measured from the stored file, so storing comes first. Films and sounds get fixed
  // dimensions and no blurhash.
  const size = kind === "image" ? await measurePicture(stored) : { width: 640, height: 360, blurhash: null };
  // A width of 0 is taken to mean that the picture couldn't be measured.
  if (kind === "image" && size.width === 0) {
    throw new ApiError(422, "Validation failed: File could not be processed");
  }
  // Just the v2 address makes films and sounds wait. Through v1 they get readyAtMs 0, which is
  // past, and are ready at once.
  const isSlow = kind !== "image" && ask.call.path === "/api/v2/media";
  // A picture is its own preview, a film gets a fixed still and a sound an empty name. An empty
  // description is stored as null.
  const media: Media = {
    id: ask.world.createId(),
    type: kind === "image" || kind === "video" ? kind : "audio",
    file: stored,
    preview: kind === "image" ? stored : kind === "video" ? "scene-night-640x360-film.jpg" : "",
    width: size.width,
    height: size.height,
    description: ask.input.text("description") || null,
    blurhash: size.blurhash,
    focus: readFocus(ask.input.text("focus")),
    ...(kind !== "image" && { durationSeconds: 6 }),
    readyAtMs: isSlow ? Date.now() + PROCESSING_MS : 0,
    owner,
  };
  ask.world.media.set(media.id, media);
  // 202 tells the client to ask for the media again until it is ready; the GET route answers 206
  // meanwhile.
  return new Answer(media.readyAtMs > Date.now() ? 202 : 200, showMedia(ask.server, media));
}

/**
 * Somebody else's media gives the same error as an unknown id.
 */
function findMedia(ask: Ask): Media {
  const media = ask.world.media.get(ask.params.id ?? "");
  if (!media || media.owner !== requireViewer(ask).uri) throw notFound();
  return media;
}

const subscriptionsOf = new WeakMap<World, Map<string, Record<string, unknown>>>();

function getSubscriptions(world: World) {
  const subscriptions = subscriptionsOf.get(world) ?? new Map<string, Record<string, unknown>>();
  subscriptionsOf.set(world, subscriptions);
  return subscriptions;
}

/**
 * Creates or changes the one subscription of this access token. Without a new subscription the
 * earlier id and endpoint stay, so a client can send just data; alerts and policy are taken from
 * this request alone.
 */
function subscribe(ask: Ask) {
  requireViewer(ask);
  requireScope(ask, "push");
  const subscriptions = getSubscriptions(ask.world);
  const earlier = subscriptions.get(ask.token ?? "");
  const given = ask.input.record("subscription");
  const data = ask.input.record("data") ?? {};
  // With neither a new nor an earlier subscription there is no endpoint to keep.
  if (!given && !earlier) throw notFound();
  // Form input brings "true" as text and JSON as a boolean; String makes both count. Other values,
  // "1" among them, turn the alert off.
  const alerts = Object.fromEntries(
    Object.entries(Object(data.alerts ?? {})).map(([name, value]) => [name, String(value) === "true"]),
  );
  const subscription = {
    id: earlier?.id ?? ask.world.createId(),
    endpoint: given?.endpoint ?? earlier?.endpoint,
    standard: true,
    server_key: VAPID_KEY,
    alerts,
    policy: data.policy ?? "all",
  };
  subscriptions.set(ask.token ?? "", subscription);
  return subscription;
}

export const otherRoutes: ApiRoutes = {
  "POST /api/v2/media": upload,
  "POST /api/v1/media": upload,
  "GET /api/v1/media/:id": (ask) => {
    const media = findMedia(ask);
    return new Answer(media.readyAtMs > Date.now() ? 206 : 200, showMedia(ask.server, media));
  },
  "PUT /api/v1/media/:id": (ask) => {
    const media = findMedia(ask);
    media.description = ask.input.text("description") ?? media.description;
    // Tested with has because readFocus turns a missing value into 0,0, which would reset the
    // focus on a change of description alone.
    if (ask.input.has("focus")) media.focus = readFocus(ask.input.text("focus"));
    return showMedia(ask.server, media);
  },
  "DELETE /api/v1/media/:id": (ask) => {
    // findMedia runs first, so nobody deletes another person's media.
    ask.world.media.delete(findMedia(ask).id);
    return {};
  },
  "GET /api/v1/preferences": (ask) => {
    // The quote policy is left out for older servers.
    const { defaults } = requireViewer(ask);
    return {
      "posting:default:visibility": defaults.visibility,
      "posting:default:sensitive": defaults.sensitive,
      "posting:default:language": defaults.language,
      ...(ask.server.kind.isOlder ? {} : { "posting:default:quote_policy": defaults.quotePolicy }),
      "reading:expand:media": "default",
      "reading:expand:spoilers": false,
      "reading:autoplay:gifs": false,
    };
  },
  "GET /api/v1/push/subscription": (ask) => {
    requireViewer(ask);
    requireScope(ask, "push");
    const subscription = getSubscriptions(ask.world).get(ask.token ?? "");
    if (!subscription) throw notFound();
    return subscription;
  },
  "POST /api/v1/push/subscription": subscribe,
  "PUT /api/v1/push/subscription": subscribe,
  "DELETE /api/v1/push/subscription": (ask) => {
    getSubscriptions(ask.world).delete(ask.token ?? "");
    return {};
  },
  "POST /api/v1/reports": (ask) => {
    requireViewer(ask);
    const target = findActor(ask, ask.input.text("account_id"));
    return {
      id: ask.world.createId(),
      action_taken: false,
      action_taken_at: null,
      category: ask.input.text("category") ?? "other",
      comment: ask.input.text("comment") ?? "",
      forwarded: ask.input.flag("forward") ?? false,
      created_at: toDate(Date.now()),
      status_ids: ask.input.list("status_ids"),
      rule_ids: ask.input.list("rule_ids"),
      ...(ask.input.has("collection_ids") && { collection_ids: ask.input.list("collection_ids") }),
      target_account: showAccount(ask.world, ask.server, target),
    };
  },
  "GET /api/oembed": (ask) => ({
    type: "rich",
    version: "1.0",
    html: `<blockquote data-embed-url="${ask.input.text("url") ?? ""}/embed"></blockquote>`,
    width: 400,
    height: null,
  }),
};
