import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { ignoreStrayClicks } from "./strayClicks.ts";

test("a double click reaches neither what it uncovers nor what it opens", async () => {
  const listening = new AbortController();
  onTestFinished(() => listening.abort());
  ignoreStrayClicks(listening.signal);
  const cover = "position: fixed; inset: 0; width: 300px; height: 300px; margin: 0; padding: 0; border: 0";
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
