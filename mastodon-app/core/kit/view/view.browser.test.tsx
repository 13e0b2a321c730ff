import "../../../styles/base.css";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { RelativeTime } from "../dates/RelativeTime.tsx";
import { clearPage, draw, find } from "../testPage.tsx";
import { LazyRender } from "./LazyRender.tsx";
import { LazyShazam } from "./LazyShazam.tsx";
import { useTruncated } from "./useTruncated.ts";

beforeEach(() => scrollTo(0, 0));

afterEach(() => {
  vi.useRealTimers();
  clearPage();
});

const Space = ({ height }: { height: number }) => <div style={{ height }} />;

describe("what unfolds when the reader gets there", () => {
  it("is open at once in the window and below it, and stays folded above", async () => {
    draw(
      <>
        <Space height={3000} />
        <LazyShazam id="here">
          <p>here</p>
        </LazyShazam>
        <Space height={3000} />
        <LazyShazam id="below">
          <p>below</p>
        </LazyShazam>
      </>,
    );
    expect(document.querySelector(".shazam-container")).toBeNull();
    scrollTo(0, 2000);
    draw(
      <>
        <Space height={200} />
        <LazyShazam key="above" id="above">
          <p id="above" style={{ height: 100 }}>
            above
          </p>
        </LazyShazam>
        <Space height={4000} />
        <LazyShazam key="again" id="below">
          <p>again</p>
        </LazyShazam>
      </>,
    );
    const folded = find(".shazam-container");
    expect([folded.offsetHeight, document.querySelectorAll(".shazam-container").length]).toEqual([0, 1]);
    scrollTo(0, 0);
    await expect.poll(() => folded.offsetHeight).toBe(100);
  });
});

it("hides only what may hide, above the window", async () => {
  const drawRows = (renderIfHasChildren: boolean) =>
    draw(
      <div key={String(renderIfHasChildren)}>
        <Space height={200} />
        <LazyRender id="row" class="badge" renderIfHasChildren={renderIfHasChildren}>
          <p>badge</p>
        </LazyRender>
        <LazyRender id="empty">{null}</LazyRender>
        <Space height={4000} />
      </div>,
    );
  drawRows(true);
  scrollTo(0, 1000);
  drawRows(false);
  // At once: a frame that shows it would push down what is being read.
  expect(find("#row").className).toBe("lazy-render badge hidden");
  expect(find("#row").offsetHeight).toBe(0);
  scrollTo(0, 0);
  await expect.poll(() => find("#row").className).toBe("lazy-render badge");
  expect(find("#empty").className).toBe("lazy-render");
});

it("marks text that is longer than its place, and tells when that changes", async () => {
  const tell = vi.fn();
  const Text = ({ maxHeight, lines }: { maxHeight: number | "none"; lines: number }) => {
    const ref = useTruncated({ onTruncated: tell });
    return (
      <div id="text" ref={ref} style={{ maxHeight, overflow: "hidden" }}>
        <Space height={lines * 20} />
      </div>
    );
  };
  draw(<Text maxHeight={100} lines={10} />);
  await expect.poll(() => find("#text").className).toBe("truncated");
  draw(<Text maxHeight="none" lines={10} />);
  await expect.poll(() => find("#text").className).toBe("");
  expect(tell.mock.calls).toEqual([[true], [false]]);
});

it("a time counts on, and anew when its row shows another post", () => {
  vi.useFakeTimers();
  const ago = (seconds: number) => new Date(Date.now() - seconds * 1000);
  draw(<RelativeTime datetime={ago(7200)} format="micro" />);
  draw(<RelativeTime datetime={ago(20)} format="micro" />);
  expect(find("time").textContent).toBe("20s");
  act(() => {
    vi.advanceTimersByTime(10_100);
  });
  expect(find("time").textContent).toBe("30s");
  draw(<RelativeTime datetime="a while ago" />);
  expect(document.querySelector("time")).toBeNull();
});

it("whoever comes back to the page after hours finds how old everything is by now", () => {
  vi.useFakeTimers();
  draw(<RelativeTime datetime={Date.now() - 7_200_000} format="micro" />);
  vi.setSystemTime(Date.now() + 5 * 3_600_000);
  act(() => void document.dispatchEvent(new Event("visibilitychange")));
  expect(find("time").textContent).toBe("7h");
});
