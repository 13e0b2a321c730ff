/*
 * Tests createFramePlayer with the web protocol but without YouTube's page. What the player would
 * say is dispatched on `window` as a MessageEvent, and what is sent to it is caught by a spy on
 * the frame's postMessage. The tests share the one mediaManager, so each closes its players to
 * leave the slot free for the next.
 */
import { afterEach, expect, test, vi } from "vitest";
import { mediaManager } from "../mediaManager.ts";
import { createFramePlayer } from "./framePlayer.ts";
import { createWebProtocol } from "./youtubeProtocols.ts";

afterEach(() => document.body.replaceChildren());

function createTestPlayer() {
  const frame = document.body.appendChild(document.createElement("iframe"));
  const target = frame.contentWindow;
  if (!target) throw new Error("The frame has no window");
  const sent = vi.spyOn(target, "postMessage").mockImplementation(() => {});
  const protocol = createWebProtocol("yt-player-1");
  // Plays the part of the user's preference: muted at first, then whatever the player reports.
  let isMuteWanted = true;
  const onTimeChange = vi.fn();
  const onMutedChange = vi.fn((isMuted: boolean) => {
    isMuteWanted = isMuted;
  });
  const frames = createFramePlayer({
    frame,
    protocol,
    isMuteWanted: () => isMuteWanted,
    onMutedChange,
    onStateChange: () => {},
    onTimeChange,
  });
  // The defaults are what the player accepts, so a test can falsify the origin or the source
  // alone.
  const tell = (message: object, { origin = protocol.origin, source = target as Window | null } = {}) =>
    window.dispatchEvent(new MessageEvent("message", { origin, source, data: JSON.stringify(message) }));
  // Greetings are recorded too, but have no `func`: the empty array makes flatMap drop them.
  const listCommands = () =>
    sent.mock.calls.map(([text]) => JSON.parse(String(text))).flatMap(({ func = [] }) => func);
  return { ...frames, tell, listCommands, onMutedChange, onTimeChange };
}

test("a player takes part in who may play, and hears of nobody but its own frame", async () => {
  const first = createTestPlayer();
  const second = createTestPlayer();
  first.tell({ event: "onReady" });
  second.tell({ event: "onReady" });
  // Two subscriptions, then the mute wish, which is true at the start.
  expect(first.listCommands()).toEqual(["addEventListener", "addEventListener", "mute"]);

  first.tell({ event: "onStateChange", info: 1 });
  expect(mediaManager.currentMedia).toBe(first.player);
  // Each of these four messages fails on one point: the origin, the source, the id, and an array
  // that has no `event`.
  second.tell({ event: "onStateChange", info: 1 }, { origin: "https://elsewhere.example" });
  second.tell({ event: "onStateChange", info: 1 }, { source: window });
  second.tell({ event: "onStateChange", info: 1, id: "yt-player-2" });
  second.tell(["onStateChange"]);
  expect(mediaManager.currentMedia).toBe(first.player);

  second.tell({ event: "onStateChange", info: 1 });
  expect(mediaManager.currentMedia).toBe(second.player);
  expect(first.listCommands()).toContain("pauseVideo");

  second.close();
  expect(mediaManager.currentMedia).toBeUndefined();
  expect(second.listCommands().at(-1)).toBe("destroy");
  first.close();
});

test("sound switched on in the player is switched on everywhere, and the other way round", () => {
  const { tell, setMuted, listCommands, onMutedChange, close } = createTestPlayer();
  tell({ event: "onReady" });
  tell({ event: "infoDelivery", info: { muted: false } });
  expect(onMutedChange).toHaveBeenCalledExactlyOnceWith(false);
  // The player has just reported sound, so nothing is sent and the last command is still the
  // "mute" from the start. The next call adds a second one.
  setMuted(false);
  expect(listCommands().at(-1)).toBe("mute");
  setMuted(true);
  expect(listCommands().slice(-2)).toEqual(["mute", "mute"]);
  close();
});

test("a film goes on where it was left, and begins anew once it has ended", () => {
  const { tell, onTimeChange, close } = createTestPlayer();
  const report = (info: object) => tell({ event: "infoDelivery", info });
  report({ playerState: -1, currentTime: 0 });
  report({ playerState: 1 });
  report({ currentTime: 720.5 });
  report({ playerState: 0, currentTime: 900 });
  // The first time is ignored because the film hasn't started, so it can't overwrite a kept
  // position. The end gives 0, and the 900 that comes with it is passed over.
  expect(onTimeChange.mock.calls).toEqual([[720.5], [0]]);
  close();
});
