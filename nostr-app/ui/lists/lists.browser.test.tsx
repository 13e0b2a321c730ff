/*
 * Checks in a real browser how long lists are revealed, loaded, held in place and emptied far out
 * of view. Feed writes its number of loads into an output, whose role is status, and puts failed,
 * more or end at its bottom, so the tests read the state of the hook from the page. GrowingFeed
 * lets items join above, and Entry has state that must outlive its removal. Loads begin when an
 * IntersectionObserver reports the end, so most checks have to wait.
 */
import { useMemo, useRef, useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { HoverCard } from "../menus/HoverCard.tsx";
import { ListEntry } from "./ListEntry.tsx";
import { useEntryState } from "./useEntryState.ts";
import { useInfiniteScroll } from "./useInfiniteScroll.ts";
import { isTopInView, useKeepShown } from "./useKeepShown.ts";

interface FeedProps {
  /** One answer a load; the last one again and again. */
  answers: (() => Promise<{ count: number; hasMore: boolean }>)[];
  heldCount?: number;
}

/**
 * Numbers from 0 up serve as keys, so rows already drawn keep theirs when the list grows.
 */
const createItems = (count: number) => Array.from({ length: count }, (_, index) => index);

function Feed({ answers, heldCount = 0 }: FeedProps) {
  const [items, setItems] = useState(() => createItems(heldCount));
  const [loadCount, setLoadCount] = useState(0);
  const list = useInfiniteScroll({
    items,
    onLoadMore: async () => {
      setLoadCount(loadCount + 1);
      // The loadCount of this drawing, not yet raised: the first load takes answer 0. The hook
      // takes up the newest onLoadMore after each drawing, so the next load counts on from there.
      const answer = await answers[Math.min(loadCount, answers.length - 1)]?.();
      setItems((held) => createItems(held.length + (answer?.count ?? 0)));
      return answer?.hasMore ?? false;
    },
  });
  return (
    <main>
      {list.visibleItems.map((item) => (
        <p key={item} style={{ height: 40, margin: 0 }}>
          Note
        </p>
      ))}
      <div ref={list.bottomRef}>
        {list.failed ? "failed" : list.shouldShowLoadingIndicator ? "more" : "end"}
      </div>
      <button type="button" onClick={() => list.setHasMore(true)}>
        Other feed
      </button>
      <output>{loadCount}</output>
    </main>
  );
}

const notes = () => page.getByText("Note").elements().length;

test("a short list fills the screen by itself and ends with its source", async () => {
  await render(
    <Feed
      answers={[async () => ({ count: 5, hasMore: true }), async () => ({ count: 3, hasMore: false })]}
    />,
  );
  await expect.element(page.getByText("end")).toBeVisible();
  // 5 rows of 40 pixels leave the end in view, so a second load follows by itself and brings 3.
  await expect.poll(notes).toBe(8);
});

test("a list goes on when a busy page hears of several changes at its end at once", async () => {
  class LateObserver extends IntersectionObserver {
    constructor(report: IntersectionObserverCallback, options?: IntersectionObserverInit) {
      // Each report becomes two, with an outdated one in front. A list that went by the first
      // entry would take its end for out of view and not load; the last entry is the one that
      // counts.
      const tell: IntersectionObserverCallback = ([entry], observer) =>
        entry && report([{ ...entry, isIntersecting: false }, entry], observer);
      super(tell, options);
    }
  }
  // Has to stand before the drawing, as the list creates its observer in an effect.
  vi.stubGlobal("IntersectionObserver", LateObserver);
  onTestFinished(() => void vi.unstubAllGlobals());
  await render(<Feed answers={[async () => ({ count: 5, hasMore: false })]} />);
  await expect.element(page.getByText("end")).toBeVisible();
});

test("a full screen asks for nothing more", async () => {
  await render(<Feed heldCount={100} answers={[async () => ({ count: 0, hasMore: false })]} />);
  // Rows are revealed by tens while the end is near: 20 are 800 pixels high, 30 are 1200. When the
  // last ten were added, 80 were still hidden, and a load starts only at 20 or fewer.
  await vi.waitFor(() => expect(notes()).toBe(30));
  // One more frame, in which a list that doesn't stop would go on growing.
  await new Promise(requestAnimationFrame);
  expect(notes()).toBe(30);
  await expect.element(page.getByRole("status")).toHaveTextContent("0");
});

test("a failed load says so, and the list goes on once the device is online", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  await render(
    <Feed
      answers={[() => Promise.reject(new Error("offline")), async () => ({ count: 2, hasMore: false })]}
    />,
  );
  await expect.element(page.getByText("failed")).toBeVisible();
  // The failed load has set hasMore to false and waits in untilOnline. After that hasMore is true
  // again, the list draws anew, and its new observer starts the second load.
  window.dispatchEvent(new Event("online"));
  await expect.element(page.getByText("end")).toBeVisible();
  expect(notes()).toBe(2);
});

test("what still loads for the feed before neither blocks nor ends the next one", async () => {
  const old = Promise.withResolvers<{ count: number; hasMore: boolean }>();
  const next = Promise.withResolvers<{ count: number; hasMore: boolean }>();
  await render(<Feed answers={[() => old.promise, () => next.promise]} />);
  await expect.element(page.getByRole("status")).toHaveTextContent("1");
  // setHasMore aborts the first load and clears loading. Without that the count would stay at 1,
  // since load returns at once while another one runs.
  await userEvent.click(page.getByRole("button"));
  await expect.element(page.getByRole("status")).toHaveTextContent("2");
  old.resolve({ count: 0, hasMore: false });
  // Gives the old answer time to arrive. Its hasMore is false, so "more" would turn into "end"
  // here if the aborted load still counted.
  await new Promise(requestAnimationFrame);
  await expect.element(page.getByText("more")).toBeVisible();
  next.resolve({ count: 1, hasMore: false });
  await expect.element(page.getByText("end")).toBeVisible();
});

function GrowingFeed() {
  const [first, setFirst] = useState(0);
  // The same array until `first` changes: useKeepShown compares it by identity and sets state
  // while drawing, so a new array each time would draw without end. New items get the numbers -5
  // to -1, and the others keep their keys.
  const items = useMemo(() => Array.from({ length: 100 - first }, (_, index) => first + index), [first]);
  const list = useInfiniteScroll({ items, onLoadMore: async () => false });
  const top = useRef<HTMLElement>(null);
  useKeepShown(top, items, list, String);
  return (
    <main ref={top}>
      <button type="button" onClick={() => setFirst(first - 5)}>
        Five above
      </button>
      {list.visibleItems.map((item) => (
        <p key={item} style={{ height: 400 }}>
          Note
        </p>
      ))}
      <div ref={list.bottomRef} />
    </main>
  );
}

test("notes that join above take none of those away that somebody reads", async () => {
  await render(<GrowingFeed />);
  await vi.waitFor(() => expect(notes()).toBe(10));
  const last = page.getByText("Note").elements().at(-1);
  await userEvent.click(page.getByRole("button"));
  // The last row was item 9, which now stands at index 14, so 15 rows are shown. With 10 the list
  // would end at item 4.
  await vi.waitFor(() => expect(notes()).toBe(15));
  // The same element, not just an equal one: the row was neither removed nor drawn anew.
  expect(page.getByText("Note").elements().at(-1)).toBe(last);
});

test("a list that another page covers doesn't count as read at its top", async () => {
  const { container } = await render(<main style={{ position: "absolute", top: 100 }}>Notes</main>);
  const top = container.querySelector("main");
  expect(isTopInView(top)).toBe(true);
  // The element keeps its place below the 50 pixels that isTopInView asks for, so only
  // checkVisibility can tell that it is hidden.
  container.style.contentVisibility = "hidden";
  expect(isTopInView(top)).toBe(false);
});

function Entry({ name }: { name: string }) {
  // Opening changes both text and height, so the test can see whether the state and the space of
  // the entry last.
  const [isOpen, setIsOpen] = useEntryState("text", false);
  return (
    <button
      type="button"
      style={{ display: "block", height: isOpen ? 300 : 100 }}
      onClick={() => setIsOpen(true)}
    >
      {name} {isOpen ? "open" : "closed"}
    </button>
  );
}

test("an entry far away keeps its height and what was opened, and one in use keeps its content", async () => {
  await render(
    <>
      <ListEntry>
        <Entry name="first" />
      </ListEntry>
      <ListEntry>
        <input aria-label="answer" />
      </ListEntry>
      <div style={{ height: 9000 }} />
    </>,
  );
  await userEvent.click(page.getByRole("button"));
  // The click leaves the focus in the field, which makes this the entry in use when the page
  // scrolls away.
  await userEvent.click(page.getByRole("textbox"));
  const height = document.documentElement.scrollHeight;
  window.scrollTo(0, 8000);
  await vi.waitFor(() => expect(page.getByRole("button").elements()).toHaveLength(0));
  expect(page.getByRole("textbox").elements()).toHaveLength(1);
  // The emptied entry still takes up its opened height of 300 pixels; otherwise everything below
  // would jump.
  expect(document.documentElement.scrollHeight).toBe(height);
  window.scrollTo(0, 0);
  // The button is mounted anew here. Plain useState would begin with false again and show "first
  // closed".
  await expect.element(page.getByText("first open")).toBeVisible();
});

test("the card on a name in an entry stands beside the name, and is seen whole", async () => {
  await render(
    <>
      <div style={{ height: 200 }} />
      <ListEntry>
        <HoverCard trigger={<button type="button">Juno</button>}>Rings the bells</HoverCard>
      </ListEntry>
    </>,
  );
  const name = page.getByRole("button").element();
  await vi.waitFor(() => expect(name.closest("[data-measured]")).not.toBeNull());
  await userEvent.hover(name);
  const card = page.getByText("Rings the bells");
  await expect.element(card).toBeVisible();
  const findDistance = () => card.element().getBoundingClientRect().top - name.getBoundingClientRect().bottom;
  // Polled, as the card may be visible before it has reached its final place.
  await expect.poll(findDistance).toBeLessThan(20);
  const { left, bottom } = card.element().getBoundingClientRect();
  // Asks what is painted 5 pixels inside the lower left corner. Were the card cut off by its entry
  // or covered, another element would answer, though its box measured the same.
  expect(card.element().contains(document.elementFromPoint(left + 5, bottom - 5))).toBe(true);
});
