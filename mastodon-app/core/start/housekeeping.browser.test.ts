import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { clearEntries, subscribeEntry } from "../state/entries.ts";
import { states } from "../state/states.ts";
import { saveStatus } from "../state/statuses.ts";
import { createStatus } from "../state/testStatuses.ts";
import { applyAppearance } from "./appearance.ts";
import { watchIdle } from "./idle.ts";
import { receiveSharedContent } from "./receiveSharedContent.ts";
import { reflectSettings } from "./reflectSettings.ts";
import { repaintStatusBar } from "./repaintStatusBar.ts";
import { sweepStatuses } from "./sweepStatuses.ts";
import { trimCaches } from "./trimCaches.ts";

beforeEach(() => {
  localStorage.clear();
  document.body.innerHTML = "<div id=app></div>";
  document.head.insertAdjacentHTML(
    "beforeend",
    `<meta data-theme-setting="manual" data-theme-light-color="#fff" data-theme-dark-color="#242526"
      data-theme-light-color-temp="#eee" data-theme-dark-color-temp="#111">
    <meta data-theme-setting="auto" media="(prefers-color-scheme: light)" data-content="#fff" data-content-temp="#eee">`,
  );
  globalThis.__IDLE__ = true;
});
afterEach(() => {
  clearEntries(states.statuses);
  for (const meta of document.querySelectorAll("meta[data-theme-setting]")) meta.remove();
  vi.useRealTimers();
});

const stored = () => Object.keys(states.statuses).sort();

function savePosts(...ids: string[]): void {
  for (const id of ids)
    saveStatus(createStatus(id), "a.example", { sync: true, skipThreading: true, skipUnfurling: true });
}

it("lets go of posts that nothing shows", async () => {
  savePosts("1", "2", "3", "4", "5");
  states.unfurledLinks["https://b.example/4"] = { id: "4", instance: "a.example", url: "/a.example/s/4" };
  document.body.innerHTML = `<p data-state-post-id="a.example/1 a.example/2"></p><p data-state-post-ids="a.example/3"></p>`;
  const sweep = sweepStatuses();
  // Arrives while the sweep is under way.
  document.body.insertAdjacentHTML("beforeend", `<p data-state-post-id="a.example/5"></p>`);
  await sweep;
  expect(stored()).toEqual(["a.example/1", "a.example/2", "a.example/3", "a.example/5"]);
  expect(Object.keys(states.unfurledLinks)).toEqual([]);
});

it("stops sweeping as soon as somebody touches the page", async () => {
  watchIdle();
  savePosts("1", "2", "3");
  const stop = subscribeEntry(states.statuses, "a.example/1", () =>
    window.dispatchEvent(new KeyboardEvent("keydown")),
  );
  await sweepStatuses();
  stop();
  expect(stored()).toEqual(["a.example/2", "a.example/3"]);
});

it("keeps fifty entries of each cache, and all icons and files of the client", async () => {
  const fill = async (name: string) => {
    const cache = await caches.open(name);
    for (let index = 0; index < 70; index++) await cache.put(`/${name}/${index}`, new Response(""));
    return async () => (await cache.keys()).map(({ url }) => url.split("/").at(-1));
  };
  const [listPictures, ...listSpared] = [await fill("pictures"), await fill("icons"), await fill("assets")];
  globalThis.__IDLE__ = false;
  expect(await trimCaches()).toBe(false);
  globalThis.__IDLE__ = true;
  expect(await trimCaches()).toBe(true);
  expect(await listPictures()).toEqual(Array.from({ length: 50 }, (_, index) => String(index)));
  for (const list of listSpared) expect(await list()).toHaveLength(70);
  for (const name of ["pictures", "icons", "assets"]) await caches.delete(name);
});

it("gives the page the chosen theme and text size, and iOS its status bar back", () => {
  vi.useFakeTimers();
  localStorage.theme = "dark";
  localStorage.textSize = "18";
  applyAppearance();
  const page = document.documentElement;
  expect([page.className, page.style.getPropertyValue("--text-size")]).toEqual(["is-dark", "18px"]);
  const [manual, auto] = document.querySelectorAll<HTMLMetaElement>("meta[data-theme-setting]");
  expect([manual?.name, manual?.content, auto?.name]).toEqual(["theme-color", "#242526", ""]);
  repaintStatusBar();
  expect(manual?.content).toBe("#111");
  vi.advanceTimersByTime(10);
  expect(manual?.content).toBe("#242526");

  localStorage.clear();
  applyAppearance();
  expect([page.className, page.style.getPropertyValue("--text-size")]).toEqual(["", ""]);
  expect([manual?.name, auto?.name]).toEqual(["", "theme-color"]);
  repaintStatusBar();
  expect(auto?.content).toBe("#eee");
  vi.advanceTimersByTime(10);
  expect(auto?.content).toBe("#fff");
});

it("shows settings on the page", async () => {
  reflectSettings();
  const app = document.getElementById("app");
  states.settings.shortcutsViewMode = "multi-column";
  states.settings.cloakMode = true;
  await Promise.resolve();
  expect([app?.dataset.shortcutsViewMode, document.body.className]).toEqual(["", "cloak"]);
  states.shortcuts = [{ type: "following" }];
  states.settings.shortcutsViewMode = "tab-menu-bar";
  states.settings.cloakMode = false;
  await Promise.resolve();
  expect([app?.dataset.shortcutsViewMode, document.body.className]).toEqual(["tab-menu-bar", ""]);
});

it("opens a composer with what was shared, unless something is being written", () => {
  const showCompose = vi.fn();
  receiveSharedContent(showCompose);
  const share = (data: object) => {
    const message = { action: "compose-with-shared-data", data };
    navigator.serviceWorker.dispatchEvent(new MessageEvent("message", { data: message }));
  };
  share({ title: "Title", url: "https://a.example" });
  expect(globalThis.__SHARED_DATA__).toEqual({ initialText: "Title\n\nhttps://a.example", files: [] });
  states.showCompose = true;
  share({ text: "Second" });
  expect(globalThis.__SHARED_DATA__?.initialText).toMatch(/^Title/);
  expect(showCompose).toHaveBeenCalledTimes(2);
  states.showCompose = false;
});
