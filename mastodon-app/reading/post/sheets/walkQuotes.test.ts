import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { stubServer } from "../../../core/api/testServer.ts";
import { clearEntries } from "../../../core/state/entries.ts";
import { type StoredStatus, states } from "../../../core/state/states.ts";
import { saveStatus } from "../../../core/state/statuses.ts";
import { createStatus } from "../../../core/state/testStatuses.ts";
import { walkQuotes } from "./walkQuotes.ts";

const SERVER = "far.example";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  clearEntries(states.statuses);
});

const quoting = (id: number, quotedId?: number) => ({
  id: String(id),
  account: { id: "a" },
  quote: quotedId ? { state: "accepted", quoted_status_id: String(quotedId) } : null,
});

async function walk(startId: string, known: string[] = []) {
  const found: StoredStatus[] = [];
  const rest = walkQuotes(startId, SERVER, known, (post) => found.push(post), new AbortController().signal);
  await vi.runAllTimersAsync();
  return { rest: await rest, ids: found.map(({ id }) => id) };
}

test("a long chain comes in parts, all from the server that the post was read on", async () => {
  const requests = stubServer(({ url }) => {
    const id = Number(url.pathname.split("/").at(-1));
    return quoting(id, id < 36 ? id + 1 : undefined);
  });
  const quote = { state: "accepted", quotedStatusId: "2" } as never;
  saveStatus(createStatus("1", { quote }), SERVER, { sync: true, skipThreading: true, skipUnfurling: true });
  const first = await walk("1");
  expect(first).toMatchObject({ rest: "32", ids: { length: 31 } });
  const second = await walk("32", first.ids);
  expect(second).toEqual({ rest: undefined, ids: ["32", "33", "34", "35", "36"] });
  expect(new Set(requests.map(({ url }) => url.host))).toEqual(new Set([SERVER]));
});

test("a chain that leads back to itself has ended", async () => {
  stubServer(({ url }) => (url.pathname.endsWith("/1") ? quoting(1, 2) : quoting(2, 1)));
  expect(await walk("1")).toEqual({ rest: undefined, ids: ["1", "2"] });
});
