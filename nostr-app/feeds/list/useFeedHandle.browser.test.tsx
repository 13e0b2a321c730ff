/*
 * Scrolls a real page of 60 rows, each 200 pixels high, and lets one more join on top. List hands
 * its controls to the tests through two module variables, so a test must render before it calls
 * them.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { useFeedHandle } from "./useFeedHandle.ts";

const { wrapper } = createTestProviders();
const SOURCE = { subRequests: [], showKinds: [], areAlgoRelays: false };
const NOTES = Array.from({ length: 60 }, (_, index) => `Note ${index}`);

let scrollToTop: (behavior?: ScrollBehavior) => void;
let join: () => void;

function List() {
  const anchor = useRef<HTMLDivElement>(null);
  const [notes, setNotes] = useState(NOTES);
  const handle = useFeedHandle(undefined, anchor, SOURCE);
  useLayoutEffect(() => {
    scrollToTop = handle.scrollToTop;
    // With flushSync the new row is in the document when join returns.
    join = () => flushSync(() => setNotes(["New", ...NOTES]));
  });
  return (
    <div>
      <div ref={anchor} />
      {notes.map((note) => (
        <div key={note} style={{ height: 200 }}>
          {note}
        </div>
      ))}
    </div>
  );
}

const awaitFrame = () => new Promise(requestAnimationFrame);

test("who goes to the top sees what joins the list there just as they arrive", async () => {
  await render(<List />, { wrapper });
  window.scrollTo(0, 3000);
  for (let frame = 0; frame < 3; frame++) await awaitFrame();
  scrollToTop("smooth");
  while (window.scrollY >= 8) await awaitFrame();
  // The browser arrives while the page is at work and still believes to be on the way.
  const begin = performance.now();
  // Spinning instead of awaiting holds the main thread, so no timer, event or frame runs before
  // the row joins.
  while (performance.now() - begin < 150);
  join();
  for (let frame = 0; frame < 10; frame++) await awaitFrame();
  await expect.poll(() => window.scrollY).toBe(0);
});

test("who reads on at once stays at their note when others join above it", async () => {
  await render(<List />, { wrapper });
  scrollToTop();
  // scrollToTop acts after a delay, and it adds its gesture listeners right after setting this
  // style; a wheel event sent earlier would go unheard.
  await expect.poll(() => document.querySelector("[style*=overflow-anchor]")).not.toBeNull();
  window.dispatchEvent(new WheelEvent("wheel", { deltaY: 600 }));
  window.scrollTo(0, 600);
  for (let frame = 0; frame < 3; frame++) await awaitFrame();
  join();
  // The reader was at 600, and the new row above adds 200.
  await expect.poll(() => window.scrollY).toBe(800);
});
