import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { stubServer } from "../../core/api/testServer.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { createMentionsSource } from "./mentionsSource.ts";

/** Whom the user follows, as long as the server tells it */
let followed: string[] | undefined;
let isBroken = false;
/** Whom the server leaves out when it is asked about people */
let withheld: string | undefined;

const mention = (id: string, author: string, type = "mention") => {
  const account = { id: author, acct: author };
  return { id: `n${id}${type}`, type, account, status: { id, account } };
};
const pages: Record<string, object[]> = {
  "": [mention("9", "ann"), mention("9", "ann", "quote")],
  9: [mention("8", "stranger")],
  8: [mention("7", "ann")],
};
const nexts: Record<string, string> = { "": "9", 9: "8" };

const talk = (id: string, author: string, ...others: string[]) => ({
  id,
  accounts: others.map((name) => ({ id: name, acct: name })),
  last_status: { id, account: { id: author, acct: author } },
});
const conversations = [
  talk("3", "1", "stranger", "ann"),
  talk("2", "1", "stranger"),
  talk("1", "stranger", "stranger", "ann"),
];

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  stubServer(({ url }) => {
    if (isBroken) return Response.json({}, { status: 502 });
    if (url.pathname.endsWith("/conversations")) return conversations;
    if (url.pathname.endsWith("/relationships")) {
      const ids = url.searchParams.getAll("id[]").filter((id) => id !== withheld);
      return followed && ids.map((id) => ({ id, following: followed?.includes(id) }));
    }
    const maxId = url.searchParams.get("max_id") ?? "";
    const next = nexts[maxId];
    const Link = next ? `<https://a.example/?max_id=${next}>; rel="next"` : "";
    return Response.json(pages[maxId], { headers: { Link } });
  });
});
afterEach(() => vi.unstubAllGlobals());

it("finds each mention of those whom one follows once, whatever stands between, also after a failure", async () => {
  const { fetchItems } = createMentionsSource(false, true, {});
  const read = async (isFirst: boolean) => (await fetchItems(isFirst)).value?.map(({ id }) => id);
  followed = ["ann"];
  expect(await read(true)).toEqual(["9"]);
  followed = undefined;
  await expect(read(false)).rejects.toThrow();
  followed = ["ann", "stranger"];
  expect(await read(false)).toEqual(["8"]);
  expect(await read(false)).toEqual(["7"]);
  expect(await fetchItems(false)).toEqual({ done: true });
});

it("doesn't take many pages of strangers for the end", async () => {
  const strangers = Array.from({ length: 11 }, (_, index) => `s${index}`);
  for (const [index, id] of strangers.entries()) {
    pages[id] = [mention(id, "stranger")];
    nexts[id] = strangers[index + 1] ?? "";
  }
  followed = ["ann"];
  const { fetchItems } = createMentionsSource(false, true, {});
  nexts[""] = "s0";
  onTestFinished(() => {
    nexts[""] = "9";
  });
  expect(await fetchItems(true)).toMatchObject({ value: [{ id: "9" }] });
  expect(await fetchItems(false)).toEqual({ value: [], isUnfinished: true });
  expect(await fetchItems(false)).toEqual({ done: true });
});

it("two loads from the top at the same time each bring the newest mentions", async () => {
  const { fetchItems } = createMentionsSource(false, false, {});
  const loads = await Promise.all([fetchItems(true), fetchItems(true)]);
  expect(loads.map(({ value }) => value?.map(({ id }) => id))).toEqual([["9"], ["9"]]);
});

it("goes on where it was when a load from the top has failed", async () => {
  const { fetchItems } = createMentionsSource(false, false, {});
  await fetchItems(true);
  isBroken = true;
  await expect(fetchItems(true)).rejects.toThrow();
  isBroken = false;
  expect((await fetchItems(false)).value?.map(({ id }) => id)).toEqual(["8"]);
});

it("a conversation with somebody whom one follows stays when one has answered it", async () => {
  followed = ["ann"];
  const { fetchItems } = createMentionsSource(true, true, {});
  expect((await fetchItems(true)).value?.map(({ id }) => id)).toEqual(["3"]);
});

it("a suspended stranger, of whom the server says nothing, costs nobody the conversations with friends", async () => {
  followed = ["ann"];
  withheld = "stranger";
  onTestFinished(() => {
    withheld = undefined;
  });
  const { fetchItems } = createMentionsSource(true, true, {});
  expect((await fetchItems(true)).value?.map(({ id }) => id)).toEqual(["3"]);
});

it("conversations that a server cuts short without a word don't end as if they were all", async () => {
  const many = Array.from({ length: 20 }, (_, index) => talk(String(index), "ann", "ann"));
  stubServer(() => many);
  const { fetchItems } = createMentionsSource(true, false, {});
  expect((await fetchItems(true)).value).toHaveLength(20);
  await expect(fetchItems(false)).rejects.toThrow();
});

it("posts that somebody liked aren't mentions, also where a server sends every kind", async () => {
  stubServer(() => [mention("3", "1", "favourite"), mention("2", "ann")]);
  const { fetchItems } = createMentionsSource(false, false, {});
  expect((await fetchItems(true)).value?.map(({ id }) => id)).toEqual(["2"]);
});

it.each([
  ["a like, where a server sends every kind", false, [mention("3", "ann", "favourite")], false],
  ["a mention below a like", false, [mention("4", "ann", "favourite"), mention("3", "stranger")], true],
  ["a stranger's mention, where only those count whom one follows", true, [mention("3", "stranger")], false],
  ["a friend's mention among them", true, [mention("4", "stranger"), mention("3", "ann")], true],
])("announces only what it will show: %s", async (_what, onlyFollowings, newer, isNews) => {
  stubServer(({ url }) => {
    if (url.pathname.endsWith("/relationships"))
      return url.searchParams.getAll("id[]").map((id) => ({ id, following: id === "ann" }));
    const sinceId = url.searchParams.get("since_id");
    return sinceId === null ? [mention("2", "ann")] : sinceId === "n2mention" ? newer : [];
  });
  const { fetchItems, checkForUpdates } = createMentionsSource(false, onlyFollowings, {});
  await fetchItems(true);
  expect(await checkForUpdates()).toBe(isNews);
  expect(await checkForUpdates()).toBe(false);
});
