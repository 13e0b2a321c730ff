import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PersistedReactiveStore, ReactiveStore, Signal, SignalMap } from "../signals.ts";

const KEY = "test-preferences";
const frame = () => vi.advanceTimersByTime(16);

class Preferences extends PersistedReactiveStore {
  $isHidden = new Signal.State(false);
  $feed = new Signal.State<unknown>(null);
  $size = new Signal.State(10);
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});

test("a store names its reactive members and is an emitter", () => {
  class Posts extends ReactiveStore<{ loaded: string }> {
    $posts = new SignalMap<string, number>();
    plain = { __debugName: "mine" };
  }
  const store = new Posts("posts");
  const heard: string[] = [];
  store.on("loaded", (uri) => heard.push(uri));
  store.emit("loaded", "at://a");
  expect([store.$posts.__debugName, store.plain.__debugName, heard]).toEqual([
    "posts.$posts",
    "mine",
    ["at://a"],
  ]);
});

test("only what differs from its default is kept, and the key goes when nothing does", () => {
  expect(() => new Preferences("")).toThrow("PersistedReactiveStore requires a storage key");
  const preferences = new Preferences(KEY);
  frame();
  expect(localStorage.getItem(KEY)).toBeNull();
  preferences.$isHidden.set(true);
  preferences.$size.set(12);
  frame();
  expect(localStorage.getItem(KEY)).toBe('{"isHidden":true,"size":12}');
  const reloaded = new Preferences(KEY);
  expect([reloaded.$isHidden.get(), reloaded.$feed.get(), reloaded.$size.get()]).toEqual([true, null, 12]);
  reloaded.$isHidden.set(false);
  reloaded.$size.set(10);
  frame();
  expect(localStorage.getItem(KEY)).toBeNull();
});

test("values of another kind are ignored, and fields that nobody claims are carried over", () => {
  localStorage.setItem(KEY, '{"later":[1],"isHidden":"yes","feed":{"uri":"a"},"size":null}');
  const preferences = new Preferences(KEY);
  expect([preferences.$isHidden.get(), preferences.$feed.get(), preferences.$size.get()]).toEqual([
    false,
    { uri: "a" },
    10,
  ]);
  preferences.$feed.set(null);
  frame();
  expect(localStorage.getItem(KEY)).toBe('{"later":[1]}');
});

test.each(["{broken", "[1]", "3", "null"])("stored text %s counts as nothing stored", (stored) => {
  localStorage.setItem(KEY, stored);
  const preferences = new Preferences(KEY);
  expect(preferences.$size.get()).toBe(10);
  preferences.$size.set(11);
  frame();
  expect(localStorage.getItem(KEY)).toBe('{"size":11}');
});
