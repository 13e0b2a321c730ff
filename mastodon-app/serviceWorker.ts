/// <reference lib="webworker" />
import { CacheableResponsePlugin } from "workbox-cacheable-response";
import { clientsClaim } from "workbox-core";
import { ExpirationPlugin, type ExpirationPluginOptions } from "workbox-expiration";
import { pageCache } from "workbox-recipes";
import { registerRoute } from "workbox-routing";
import { CacheFirst, NetworkFirst, StaleWhileRevalidate } from "workbox-strategies";
import { AssetHashPlugin, getBaseName } from "./worker/AssetHashPlugin.ts";
import { handleNotificationClick, handlePush } from "./worker/notifications.ts";
import { StalledAssetPlugin } from "./worker/StalledAssetPlugin.ts";
import { handleMessage, receiveShare } from "./worker/shareTarget.ts";
import { asksOwnServer, limitStrangers } from "./worker/strangersAnswers.ts";

const worker = self as unknown as ServiceWorkerGlobalScope & { __WB_DISABLE_DEV_LOGS?: boolean };

const DAY_SECONDS = 86_400;

worker.__WB_DISABLE_DEV_LOGS = true;
// Pages that are already open come under this worker once it is active, without being loaded
// again.
clientsClaim();
// Pages come from the network first and from the cache when that fails; the composer is fetched at
// installation, so it can open offline even if it was never visited.
pageCache({ warmCache: ["./compose/"] });

/** Only whole answers are kept, for as long and as many as `expiry` says. */
const keep = (expiry: ExpirationPluginOptions) => [
  new CacheableResponsePlugin({ statuses: [0, 200] }),
  new ExpirationPlugin({ purgeOnQuotaError: true, matchOptions: { ignoreVary: true }, ...expiry }),
];

// The first route that matches answers, so the order of these calls matters. Icons are served from
// the cache without asking the network until they expire.
registerRoute(
  ({ sameOrigin, url }) => sameOrigin && url.href.includes("/icons/"),
  new CacheFirst({
    cacheName: "icons",
    plugins: [...keep({ maxEntries: 300, maxAgeSeconds: 3 * DAY_SECONDS }), new AssetHashPlugin()],
  }),
);

registerRoute(
  ({ sameOrigin, request, url }) =>
    sameOrigin && ["style", "script"].includes(request.destination) && Boolean(getBaseName(url.href)),
  new StaleWhileRevalidate({
    cacheName: "assets",
    // The client begins with some hundred files: without one of them it doesn't open. Several can have the same name.
    plugins: [...keep({ maxEntries: 400 }), new AssetHashPlugin({ maxHashes: 6 }), new StalledAssetPlugin()],
  }),
);

// Images from other servers usually arrive opaque, with status 0, which is why `keep` admits that
// status next to 200.
registerRoute(
  ({ sameOrigin, request, url }) =>
    !sameOrigin && request.destination === "image" && /\/(avatars|custom\/_emojis|emoji)\//.test(url.href),
  // Nobody can tell another server's failure from its picture: what is kept must heal by itself.
  new StaleWhileRevalidate({ cacheName: "remote-images", plugins: keep({ maxEntries: 30 }) }),
);

// The closing `$` limits this to the list itself: `lists/12` matches, `lists/12/accounts` doesn't.
// Entries last 12 hours.
registerRoute(
  asksOwnServer(/^https?:\/\/[^/]+\/api\/v\d+\/(custom_emojis|lists\/\d+|announcements)$/),
  new StaleWhileRevalidate({ cacheName: "api-extended", plugins: keep({ maxAgeSeconds: DAY_SECONDS / 2 }) }),
);

registerRoute(
  ({ request }) => Boolean(request.headers.get("accept")?.includes("application/activity+json")),
  new StaleWhileRevalidate({
    cacheName: "activity-json",
    plugins: [...keep({ maxEntries: 30, maxAgeSeconds: 3600 }), limitStrangers],
  }),
);

// Threads should be fresh: a copy, at most five minutes old, steps in only when the network fails
// or takes over 5 seconds. Without a copy the request goes on waiting.
registerRoute(
  asksOwnServer(/^https?:\/\/[^/]+\/api\/v\d+\/statuses\/\d+\/context/),
  new NetworkFirst({
    cacheName: "api",
    networkTimeoutSeconds: 5,
    plugins: keep({ maxEntries: 30, maxAgeSeconds: 300 }),
  }),
);

// Routes answer GET unless told otherwise, so a shared form needs the method named here.
registerRoute(
  ({ url }) => url.pathname.endsWith("/share"),
  ({ request }) => receiveShare(request),
  "POST",
);

// These listeners must be added while the script first runs: the browser may start the worker just
// to deliver one of these events.
worker.addEventListener("push", handlePush);
worker.addEventListener("notificationclick", handleNotificationClick);
worker.addEventListener("message", handleMessage);
