/*
 * Drives the provider through a small reader component against a stubbed server. The reader stores
 * the newest context value in a shared variable, through which the tests call the actions and read
 * the version shown. They cover quick steps, the ends of the list and answers that arrive after
 * the post has changed.
 */
import { act } from "preact/test-utils";
import { afterEach, expect, it, vi } from "vitest";
import { stubServer } from "../api/testServer.ts";
import { EditHistoryProvider } from "./EditHistoryProvider.tsx";
import { type EditHistory, useEditHistory } from "./editHistory.ts";
import { clearPage, draw } from "./testPage.tsx";

let history: Partial<EditHistory>;

function Reader() {
  history = useEditHistory();
  return null;
}

const show = (statusID: string) =>
  draw(
    <EditHistoryProvider statusID={statusID}>
      <Reader />
    </EditHistoryProvider>,
  );

const getShown = () =>
  history.editHistoryMode
    ? history.editHistoryRef?.current?.[history.editedAtIndex ?? -1]?.content
    : undefined;

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("pages through the versions, newest first, also in quick steps", async () => {
  // The days ascend from "first" to "third", so sorting newest first must reverse the answer.
  stubServer(() =>
    ["first", "second", "third"].map((content, day) => ({ content, created_at: `2026-12-0${day + 1}` })),
  );
  show("1");
  await act(() => history.initEditHistory?.());
  expect(getShown()).toBe("third");
  // Index 0 is the newest, so this step is clamped and does nothing; the two after it lead to 1
  // and 2, which is "first".
  history.nextEditedAt?.();
  history.prevEditedAt?.();
  history.prevEditedAt?.();
  await expect.poll(getShown).toBe("first");
  // Already at the oldest, index 2, this step stays there, and the next one goes to 1, "second".
  history.prevEditedAt?.();
  history.nextEditedAt?.();
  await expect.poll(getShown).toBe("second");
});

it("shows nothing of one post at the next, whenever its versions arrive", async () => {
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => {
    release = resolve;
  });
  stubServer(async ({ url }) => {
    if (url.pathname.includes("/1/")) await isReleased;
    return [{ content: url.pathname, created_at: "2026-12-01" }];
  });
  show("1");
  // Started but not awaited: its answer is held back until post 2 has shown its own history.
  const late = history.initEditHistory?.();
  show("2");
  await act(() => history.initEditHistory?.());
  expect(getShown()).toContain("/2/");
  release();
  await act(() => late);
  expect(getShown()).toContain("/2/");
  show("3");
  expect(getShown()).toBeUndefined();
  stubServer(() => null);
  vi.spyOn(console, "error").mockImplementation(() => {});
  await act(() => history.initEditHistory?.());
  expect(history.editHistoryMode).toBe(false);
});
