/*
 * Checks the rules that the store's setters keep between its signals, on a fresh store for each
 * case. Posts move between the full and the quoted views, conversations between the accepted list
 * and the requests, and the selected tab follows the pinned items. The cases write through a
 * setter and then read the signals directly.
 */
import { describe, expect, it } from "vitest";
import { createEmbedFromPost } from "../core/dataHelpers.ts";
import type { ConvoView, PinnedItem, PostView } from "../core/wire.ts";
import { DataStore } from "./dataStore.ts";
import { makePost, postUri } from "./requests/fixture.ts";
import { createSessionState } from "./sessionState.ts";

const newStore = () => new DataStore(createSessionState(null));

/**
 * Nesting the calls makes a chain of quotes, the innermost post being the last one that is quoted.
 */
function quoting(name: string, quoted: PostView): PostView {
  const embed = { $type: "app.bsky.embed.record#view", record: createEmbedFromPost(quoted) };
  return makePost(name, { embed: embed as PostView["embed"] });
}

describe("posts", () => {
  it("that quote each other are stored once each", () => {
    const store = newStore();
    // Here c/1 quotes a/1, which quotes b/1, which quotes a/1 again. The walk stores a/1 and b/1
    // and stops at the second a/1, whose URI it has seen.
    const inner = quoting("b/1", makePost("a/1"));
    store.setPosts([quoting("c/1", quoting("a/1", inner))]);
    expect([...store.$embeddedPosts.keys()].sort()).toEqual([postUri("a/1"), postUri("b/1")]);
  });

  it("replace what a quote told of them, whichever comes first", () => {
    const full = makePost("a/1");
    const quote = quoting("b/1", full);
    // With the quote first, the full post deletes the embedded view; with the full post first, the
    // quote finds it stored and adds none.
    for (const posts of [
      [quote, full],
      [full, quote],
    ]) {
      const store = newStore();
      store.setPosts(posts);
      expect([store.$embeddedPosts.get(full.uri), store.$posts.get(full.uri)]).toEqual([null, full]);
    }
  });
});

describe("conversations", () => {
  const convo = (id: string, status = "accepted") => ({ id, status }) as ConvoView;

  it("leave the requests and come first once accepted", () => {
    const store = newStore();
    store.setConvo(convo("1", "request"));
    // Lists that haven't been loaded stay null; a list made of this one conversation would pass
    // for a loaded one.
    expect([store.$convoList.get(), store.$convoRequestList.get()]).toEqual([null, null]);
    store.$convoList.set({ convos: [convo("2")], cursor: "next" });
    store.$convoRequestList.set({ convos: [convo("3", "request"), convo("1", "request")], cursor: null });
    store.setConvo(convo("1"));
    expect(store.$convoList.get()).toEqual({ convos: [convo("1"), convo("2")], cursor: "next" });
    expect(store.$convoRequestList.get()).toEqual({ convos: [convo("3", "request")], cursor: null });
    // A conversation that is already listed is replaced where it stands, so 2 stays behind 1.
    store.setConvo({ ...convo("2"), muted: true });
    expect(store.$convoList.get()?.convos.map(({ id }) => id)).toEqual(["1", "2"]);
  });
});

describe("the selected home tab", () => {
  const tab = (uri: string) => ({ type: "feed", data: { uri } }) as PinnedItem;

  it("falls back to the first one when it is gone", () => {
    const store = newStore();
    store.setPinnedItems([tab("a")]);
    // The fallback needs a selection that has gone; with none, the first tab isn't chosen.
    expect(store.$selectedFeedUri.get()).toBeNull();
    store.$selectedFeedUri.set("b");
    store.setPinnedItems([tab("a"), tab("b")]);
    expect(store.$selectedFeedUri.get()).toBe("b");
    store.setPinnedItems([tab("a")]);
    expect(store.$selectedFeedUri.get()).toBe("a");
    store.setPinnedItems([]);
    expect(store.$selectedFeedUri.get()).toBeNull();
  });
});
