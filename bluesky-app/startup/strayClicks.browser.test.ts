import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { ignoreStrayClicks } from "./strayClicks.ts";

const cover = "position: fixed; inset: 0; width: 300px; height: 300px; margin: 0; padding: 0; border: 0";

function listen(): void {
  const listening = new AbortController();
  onTestFinished(() => listening.abort());
  ignoreStrayClicks(listening.signal);
}

test("quick presses on Back go back as many pages, and open nothing there", async () => {
  listen();
  document.body.innerHTML = Array.from(
    { length: 3 },
    () => `<div class="page"><button class="header-back-button" style="${cover}">Back</button></div>`,
  ).join("");
  const pages = [...document.querySelectorAll<HTMLElement>(".page")];
  const leave = vi.fn((event: Event) => (event.currentTarget as HTMLElement).remove());
  for (const page of pages) page.addEventListener("click", leave);
  await userEvent.dblClick(document.body, { position: { x: 50, y: 50 } });
  expect(leave).toHaveBeenCalledTimes(2);
  pages[0]?.querySelector("button")?.classList.remove("header-back-button");
  document.body.append(...pages.slice(0, 2));
  await userEvent.dblClick(document.body, { position: { x: 50, y: 50 } });
  expect(leave).toHaveBeenCalledTimes(3);
});

test("a double click reaches neither what it uncovers nor what it opens", async () => {
  listen();
  document.body.innerHTML = `<div class="page"><button style="${cover}">Post</button></div>
    <dialog style="${cover}"><button style="${cover}">Delete</button></dialog>`;
  const [post, answer] = document.querySelectorAll("button");
  const dialog = document.querySelector("dialog");
  if (!post || !answer || !dialog) throw new Error("The page is incomplete");
  const onPost = vi.fn(() => dialog.showModal());
  const onAnswer = vi.fn(() => dialog.close());
  post.addEventListener("click", onPost);
  answer.addEventListener("click", onAnswer);

  await userEvent.dblClick(post);
  expect([onPost.mock.calls.length, onAnswer.mock.calls.length]).toEqual([1, 0]);
  await userEvent.dblClick(answer);
  expect([onPost.mock.calls.length, onAnswer.mock.calls.length]).toEqual([1, 1]);
  // Quick presses on one thing all count.
  post.removeEventListener("click", onPost);
  const onToggle = vi.fn();
  post.addEventListener("click", onToggle);
  await userEvent.tripleClick(post);
  expect(onToggle).toHaveBeenCalledTimes(3);
});

test("a second tap, which platforms count as a first one, reaches nothing else either", () => {
  listen();
  document.body.innerHTML = `<div class="page"></div><dialog></dialog>`;
  const [post, dialog] = document.body.children;
  const onClick = vi.fn();
  dialog?.addEventListener("click", onClick);
  const tap = (target: Element | undefined, timeStamp: number, clientX = 50) => {
    const event = new PointerEvent("click", { bubbles: true, detail: 1, pointerType: "touch", clientX });
    Object.defineProperty(event, "timeStamp", { value: timeStamp });
    target?.dispatchEvent(event);
    return onClick.mock.calls.length;
  };
  tap(post, 0);
  expect(tap(dialog, 200)).toBe(0);
  expect(tap(dialog, 900)).toBe(1);
  tap(post, 2000);
  expect(tap(dialog, 2200, 200)).toBe(2);
});
