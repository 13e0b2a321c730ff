import { afterFirstPosts } from "../util/firstPosts.ts";

/** As a web site the client has a service worker; inside a host app, which serves its own scheme, it has none. */
export function registerWorker(): void {
  if (!("serviceWorker" in navigator) || !/^https?:$/.test(location.protocol)) return;
  void afterFirstPosts()
    .then(() => navigator.serviceWorker.register("./serviceWorker.js"))
    .catch((error: unknown) => console.warn("[main] No service worker:", error));
}
