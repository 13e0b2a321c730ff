/** Outlives the worker, which the platform stops while somebody is still signing in. */
const CACHE = "shares";
const ADDRESS = "./shared-content";
/** Enough to sign in; nobody expects it after days. */
const LONGEST_WAIT_MS = 3_600_000;
/** More than any server takes in a post. Other sites can send here, too, and the composer would stand still over a book. */
const LONGEST_TEXT = 100_000;

/** Keeps what another app shares until a page of the client asks for it. */
export async function receiveShare(request: Request): Promise<Response> {
  try {
    const form = await request.formData();
    form.set("timestamp", String(Date.now()));
    const cache = await caches.open(CACHE);
    await cache.put(ADDRESS, new Response(form));
  } catch (error) {
    console.error("[worker] Unreadable share:", error);
  }
  return new Response(null, { status: 303, headers: { location: "./" } });
}

/** What was shared last, once, and only as long as somebody can be waiting for it */
export async function takeShare() {
  const cache = await caches.open(CACHE);
  const form = await (await cache.match(ADDRESS))?.formData();
  // Another page may have been quicker.
  if (!form || !(await cache.delete(ADDRESS))) return undefined;
  const read = (name: string) => String(form.get(name) ?? "").slice(0, LONGEST_TEXT);
  const timestamp = Number(read("timestamp"));
  if (Date.now() - timestamp > LONGEST_WAIT_MS) return undefined;
  return {
    title: read("title"),
    text: read("text"),
    url: read("url"),
    files: form.getAll("files").filter((file) => file instanceof File),
    timestamp,
  };
}

async function handOver(page: Client | ServiceWorker | MessagePort): Promise<void> {
  const data = await takeShare();
  if (data) page.postMessage({ type: "share-target", data, action: "compose-with-shared-data" });
}

export function handleMessage(event: ExtendableMessageEvent): void {
  const { data, source } = event;
  if (data?.type === "client-ready" && source) event.waitUntil(handOver(source));
}
