import type { WorkboxPlugin } from "workbox-core/types.js";

/**
 * A file whose answer stops halfway keeps the browser's cache locked for everybody who asks for it, also after a reload.
 * Whoever asks while another request for it is under way goes past that cache.
 */
export class StalledAssetPlugin implements WorkboxPlugin {
  readonly #underWay = new Map<string, number>();

  requestWillFetch: WorkboxPlugin["requestWillFetch"] = async ({ request }) => {
    const count = this.#underWay.get(request.url) ?? 0;
    this.#underWay.set(request.url, count + 1);
    return count > 0 ? new Request(request, { cache: "no-store" }) : request;
  };

  handlerDidComplete: WorkboxPlugin["handlerDidComplete"] = async ({ request }) => {
    const count = this.#underWay.get(request.url) ?? 0;
    if (count > 1) this.#underWay.set(request.url, count - 1);
    else this.#underWay.delete(request.url);
  };
}
