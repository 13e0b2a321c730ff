import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Cover } from "../../services/lastScreen/showLastScreen.ts";
import { announceFirstNotes, expectFirstNotes } from "../../services/util/firstNotes.ts";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { takeOver } from "./takeOver.ts";

beforeEach(() => {
  vi.useFakeTimers();
  history.replaceState(null, "", "/");
});
afterEach(() => {
  vi.useRealTimers();
});

/** What the client shows of a note, or has shown at the last visit. */
function createNote(picture = ""): HTMLElement {
  const note = document.createElement("div");
  note.className = "theme";
  const button = `<button aria-label="Image">${picture}</button>`;
  note.innerHTML = `<div class="note-card" data-note="one">${button}${button}</div>`;
  return note;
}

function showCover(): Cover {
  const host = document.createElement("div");
  document.body.append(host);
  const cover: Cover = { host, shadow: host.attachShadow({ mode: "open" }), pressed: undefined };
  cover.shadow.append(createNote('<img src="data:," alt="" />'));
  globalThis.lastScreen = cover;
  expectFirstNotes();
  return cover;
}

test("the last screen's notes stay until the first new ones are there", async () => {
  const { host } = showCover();
  const done = takeOver();
  await vi.advanceTimersByTimeAsync(5000);
  expect(host.isConnected).toBe(true);
  announceFirstNotes();
  await vi.advanceTimersByTimeAsync(2500);
  await done;
  expect(host.isConnected).toBe(false);
});

test.each([
  ["doesn't wait for the server that vouches for a name", "nip05-skeleton", false],
  ["waits for a name", "simple-username-skeleton", true],
])("the last screen %s", async (_, missing, isWaiting) => {
  const { host } = showCover();
  const own = createNote('<img src="data:," alt="" />');
  own.insertAdjacentHTML("beforeend", `<div class="skeleton ${missing}" style="height: 1rem"></div>`);
  document.body.append(own);
  const done = takeOver();
  announceFirstNotes();
  await vi.advanceTimersByTimeAsync(500);
  expect(host.isConnected).toBe(isWaiting);
  await vi.advanceTimersByTimeAsync(2000);
  await done;
  own.remove();
});

test("what was pressed too early is pressed as soon as it is there, however late, and before its picture", async () => {
  const cover = showCover();
  cover.pressed = [...cover.shadow.querySelectorAll("button")][1];
  const done = takeOver();
  await vi.advanceTimersByTimeAsync(5000);
  expect(cover.host.isConnected).toBe(true);
  const own = createNote();
  const presses: unknown[] = [];
  // It may have been meant for another site's window: it pays nothing.
  own.addEventListener("click", ({ target }) => presses.push(target, mayBeForeign()));
  document.body.append(own);
  await vi.advanceTimersByTimeAsync(50);
  await done;
  expect(presses).toEqual([own.querySelectorAll("button")[1], true]);
  expect(cover.host.isConnected).toBe(false);
  own.remove();
});
