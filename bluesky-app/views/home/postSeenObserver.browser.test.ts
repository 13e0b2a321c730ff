import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PostSeenObserver } from "./postSeenObserver.ts";

const PROXY = "did:web:feeds.example#bsky_fg";
let observer: PostSeenObserver;
let sendInteractions: ReturnType<
  typeof vi.fn<(interactions: readonly object[], proxy: unknown) => Promise<void>>
>;

/** A post whose place on the screen the test moves. */
function addPost(uri: string, { topPx = 0, feedContext }: { topPx?: number; feedContext?: string } = {}) {
  const element = document.createElement("div");
  element.style.cssText = `position: fixed; top: ${topPx}px; height: 50px; width: 50px`;
  document.body.append(element);
  observer.register(element, uri, feedContext);
  return { moveAway: () => (element.style.top = "-100px"), moveIn: () => (element.style.top = "0") };
}
const scroll = () => window.dispatchEvent(new Event("scroll"));
const seen = (item: string) => ({ item, event: "app.bsky.feed.defs#interactionSeen" });
const batches = () => sendInteractions.mock.calls.map(([interactions]) => interactions);

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockReturnValue();
  sendInteractions = vi.fn(async () => {});
  observer = new PostSeenObserver({ sendInteractions }, PROXY);
});
afterEach(() => {
  observer.disconnect();
  document.body.replaceChildren();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("posts that stay for a second go out together, once, however much is scrolled", async () => {
  addPost("a", { feedContext: "ctx" });
  const { moveAway } = addPost("passing");
  addPost("below", { topPx: 10_000 });
  addPost("b");
  await vi.advanceTimersByTimeAsync(500);
  moveAway();
  for (let event = 0; event < 30; event++) {
    scroll();
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(10_000);
  scroll();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(sendInteractions).toHaveBeenCalledExactlyOnceWith(
    [{ ...seen("a"), feedContext: "ctx" }, seen("b")],
    PROXY,
  );
});

test("nobody has seen what stands on a page in the background", async () => {
  const isHidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  addPost("a");
  await vi.advanceTimersByTimeAsync(5000);
  expect(sendInteractions).not.toHaveBeenCalled();
  isHidden.mockReturnValue(false);
  document.dispatchEvent(new Event("visibilitychange"));
  await vi.advanceTimersByTimeAsync(5000);
  expect(batches()).toEqual([[seen("a")]]);
});

test("a post whose batch failed is reported when it is next seen", async () => {
  sendInteractions.mockRejectedValueOnce(new Error("offline"));
  addPost("a");
  await vi.advanceTimersByTimeAsync(3000);
  expect(batches()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(batches()).toHaveLength(1);
  scroll();
  await vi.advanceTimersByTimeAsync(3000);
  expect(batches()).toEqual([[seen("a")], [seen("a")]]);
});

test("what is seen while a request is on its way goes out two seconds after it", async () => {
  const answer = Promise.withResolvers<void>();
  sendInteractions.mockReturnValueOnce(answer.promise);
  addPost("a");
  await vi.advanceTimersByTimeAsync(3000);
  addPost("b");
  await vi.advanceTimersByTimeAsync(5000);
  answer.resolve();
  await vi.advanceTimersByTimeAsync(1999);
  expect(batches()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(batches()[1]).toEqual([seen("b")]);
});

test("the newest element of a post counts, and nothing is watched while disconnected", async () => {
  const old = addPost("a", { topPx: 10_000 });
  addPost("a", { topPx: 10_000 });
  old.moveIn();
  scroll();
  await vi.advanceTimersByTimeAsync(5000);
  observer.disconnect();
  addPost("b", { topPx: 10_000 }).moveIn();
  scroll();
  await vi.advanceTimersByTimeAsync(5000);
  expect(batches()).toHaveLength(0);
  observer.connect();
  scroll();
  await vi.advanceTimersByTimeAsync(5000);
  expect(batches()).toEqual([[seen("b")]]);
});
