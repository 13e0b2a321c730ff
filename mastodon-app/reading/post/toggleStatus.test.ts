import { beforeEach, expect, test, vi } from "vitest";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { getStatus, saveStatus } from "../../core/state/statuses.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { toggleStatus } from "./toggleStatus.ts";

const INSTANCE = "one.example";
const waitForNetwork = vi.fn<(retry: () => void) => () => void>(() => () => {});
vi.mock("../../core/util/listenOnline.ts", () => ({
  listenOnline: (retry: () => void) => waitForNetwork(retry),
}));

beforeEach(() => {
  waitForNetwork.mockClear();
  initClient({ instance: INSTANCE, accessToken: "token" });
  saveStatus(createStatus("1", { favourited: false, favouritesCount: 3 }), INSTANCE, {
    sync: true,
    skipThreading: true,
    skipUnfurling: true,
  });
});

test("like and unlike in a hurry end unliked, in that order, however slow the first answer is", async () => {
  const requests = stubServer(async ({ url }) => {
    const isLike = url.pathname.endsWith("/favourite");
    if (isLike) await new Promise((done) => setTimeout(done, 30));
    return Response.json(createStatus("1", { favourited: isLike, favouritesCount: isLike ? 4 : 3 }));
  });
  await Promise.all([toggleStatus("1", INSTANCE, "favourited"), toggleStatus("1", INSTANCE, "favourited")]);
  expect(requests.map(({ url }) => url.pathname.split("/").at(-1))).toEqual(["favourite", "unfavourite"]);
  expect(getStatus("1", INSTANCE)).toMatchObject({ favourited: false, favouritesCount: 3 });
});

test("a like stays though a list that was asked for before comes after it", async () => {
  const older = createStatus("2", { favourited: false, favouritesCount: 3 });
  const options = { sync: true, skipThreading: true, skipUnfurling: true };
  const isLiked = { favourited: true, favouritesCount: 4 };
  stubServer(async () => Response.json(createStatus("2", isLiked)));
  saveStatus(older, INSTANCE, options);
  const like = toggleStatus("2", INSTANCE, "favourited");
  saveStatus(older, INSTANCE, options);
  expect(getStatus("2", INSTANCE)).toMatchObject(isLiked);
  expect(await like).toBe(true);
  saveStatus(older, INSTANCE, options);
  expect(getStatus("2", INSTANCE)).toMatchObject(isLiked);
});

test("a refused like takes back its own mark and count alone", async () => {
  stubServer(async () => Response.json({ error: "No" }, { status: 403 }));
  const tell = vi.fn();
  const run = toggleStatus("1", INSTANCE, "favourited", tell);
  expect(getStatus("1", INSTANCE)).toMatchObject({ favourited: true, favouritesCount: 4 });
  expect(await run).toBe(false);
  expect(tell).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ message: "No" }));
  expect(getStatus("1", INSTANCE)).toMatchObject({ favourited: false, favouritesCount: 3 });
  // From here on the server alone says what the post shows.
  saveStatus(createStatus("1", { favourited: true }), INSTANCE, { sync: true, skipThreading: true });
  expect(getStatus("1", INSTANCE)).toMatchObject({ favourited: true });
});

test("twenty quick presses on a slow line need two requests, and end as the last one says", async () => {
  const requests = stubServer(async ({ url }) => {
    await new Promise((done) => setTimeout(done, 10));
    return Response.json(createStatus("1", { favourited: url.pathname.endsWith("/favourite") }));
  });
  const runs = Array.from({ length: 20 }, () => toggleStatus("1", INSTANCE, "favourited"));
  expect((await Promise.all(runs)).filter(Boolean)).toHaveLength(1);
  expect(requests.map(({ url }) => url.pathname.split("/").at(-1))).toEqual(["favourite", "unfavourite"]);
});

test("a like that arrived although the line broke is shown once the server can be asked", async () => {
  let count = 0;
  stubServer(async () => {
    if (count++ < 3) throw new TypeError("Failed to fetch");
    return Response.json(createStatus("3", { favourited: true }));
  });
  saveStatus(createStatus("3"), INSTANCE, { sync: true, skipThreading: true, skipUnfurling: true });
  expect(await toggleStatus("3", INSTANCE, "favourited")).toBe(false);
  await vi.waitFor(() => expect(waitForNetwork).toHaveBeenCalled());
  waitForNetwork.mock.calls[0]?.[0]();
  await vi.waitFor(() => expect(getStatus("3", INSTANCE)?.favourited).toBe(true));
});

test("when the connection breaks amid presses, the post shows what the server last said", async () => {
  let isOffline = false;
  stubServer(async () => {
    await new Promise((done) => setTimeout(done, 10));
    if (isOffline) throw new TypeError("Failed to fetch");
    isOffline = true;
    return Response.json(createStatus("1", { favourited: true, favouritesCount: 4 }));
  });
  const runs = [toggleStatus("1", INSTANCE, "favourited"), toggleStatus("1", INSTANCE, "favourited")];
  expect(await Promise.all(runs)).toEqual([false, false]);
  expect(getStatus("1", INSTANCE)).toMatchObject({ favourited: true, favouritesCount: 4 });
});
