/** Where the service worker keeps answers of servers, by address alone. */
const CACHES = ["api", "api-extended"];

/** What one account was answered is for nobody else. Called whenever somebody signs in, out, or changes over. */
export async function forgetAnswers(): Promise<void> {
  if (!("caches" in globalThis)) return;
  await Promise.allSettled(CACHES.map((name) => caches.delete(name)));
}
