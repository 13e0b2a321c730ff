/*
 * Feeds a real data store and a preferences signal with accounts and checks which handle and DID
 * pairs arrive at a fake cache. What is stored before the set-up must be learned during the call
 * itself, what comes later once the effects have run again.
 */
import { expect, it, vi } from "vitest";
import { Signal } from "../core/signals.ts";
import type { LabelerView, NotificationView, PostView, ProfileViewBasic } from "../core/wire.ts";
import { DataStore } from "./dataStore.ts";
import { setUpIdentityPrecaching } from "./identityPrecaching.ts";
import { Preferences } from "./preferences.ts";
import { createSessionState } from "./sessionState.ts";

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

const person = (name: string): ProfileViewBasic => ({ did: `did:plc:${name}`, handle: `${name}.example` });
const post = (uri: string, author: ProfileViewBasic) => ({ uri, author }) as PostView;

it("learns the handles of everybody that the store meets, each post once", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const dataStore = new DataStore(createSessionState(null));
  const $preferences = new Signal.State<Preferences | null>(null);
  const known: string[] = [];
  const setDidForHandle = (handle: string, did: string) => {
    // One handle is refused, to show that a failure is logged and doesn't keep post 5, which comes
    // after it, from being learned.
    if (handle === "broken.example") throw new Error("refused");
    known.push(`${handle} ${did}`);
  };
  dataStore.setPosts([post("1", person("early"))]);
  setUpIdentityPrecaching({ dataStore, preferencesProvider: { $preferences } }, { setDidForHandle });
  // Emptying the list here means that the last check sees just what was learned later. Post 1 then
  // returns with another author and must not appear, as its key has been seen.
  expect(known.splice(0)).toEqual(["early.example did:plc:early"]);

  dataStore.setPosts([
    post("1", person("changed")),
    post("2", person("broken")),
    post("3", { did: "did:plc:x", handle: "handle.invalid" }),
    post("4", { did: "did:plc:y", handle: "missing.invalid" }),
    post("5", person("late")),
  ]);
  dataStore.$profileSearchResults.set({ actors: [person("found")], cursor: null });
  dataStore.$notifications.set({
    notifications: [{ author: person("notifier") } as NotificationView],
    cursor: null,
  });
  $preferences.set(new Preferences([], [{ creator: person("labeler") } as LabelerView]));
  // The effects run again some time after the writes, so the test gives them two frames.
  await nextFrame();
  await nextFrame();
  // Sorted, because the order in which the separate effects run doesn't matter.
  expect(known.sort()).toEqual(
    ["found", "labeler", "late", "notifier"].map((name) => `${name}.example did:plc:${name}`),
  );
  expect(log).toHaveBeenCalledExactlyOnceWith(
    "error when setting DID from post",
    person("broken"),
    expect.any(Error),
  );
  log.mockRestore();
});
