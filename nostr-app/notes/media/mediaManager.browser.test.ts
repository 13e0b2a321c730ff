/*
 * Checks that one medium plays at a time, using players that change state as soon as they are
 * told, so the outcome can be read right after a call. createPlayers gives three of them and a
 * fresh manager. The test of late news uses the shared mediaManager instead, because
 * reportPlayback works on that one, and frees it at the end. The background flag lives in jotai's
 * default store and is reset after each test.
 */
import { getDefaultStore } from "jotai";
import { afterEach, expect, test, vi } from "vitest";
import { backgroundAudioPlayingAtom } from "../../providers/contexts/backgroundAudioPlayingAtom.ts";
import { MediaManager, mediaManager, reportPlayback } from "./mediaManager.ts";
import { type EmbeddedPlayer, YoutubePlayerState } from "./medium.ts";

const { PLAYING, PAUSED, UNSTARTED } = YoutubePlayerState;

/** Does at once what it is told. */
function createPlayer(name: string) {
  // The frame has to be in the page, or autoPlay would take the medium for one that has left and
  // free its slot.
  const frame = document.body.appendChild(document.createElement("iframe"));
  let state: number = UNSTARTED;
  const change = (next: number) => () => {
    state = next;
  };
  const player: EmbeddedPlayer = {
    playVideo: change(PLAYING),
    pauseVideo: change(PAUSED),
    stopVideo: change(PAUSED),
    destroy: change(PAUSED),
    mute: () => {},
    unMute: () => {},
    isMuted: () => true,
    getPlayerState: () => state,
    getCurrentTime: () => 0,
    getDuration: () => 0,
    getFrame: () => frame,
  };
  return { name, player, frame };
}

function createPlayers() {
  const players = ["a", "b", "c"].map(createPlayer);
  const [a, b, c] = players;
  if (!a || !b || !c) throw new Error("Three were made");
  const listPlaying = () =>
    players.filter(({ player }) => player.getPlayerState() === PLAYING).map(({ name }) => name);
  return { manager: new MediaManager(), a, b, c, listPlaying };
}

afterEach(() => {
  document.body.replaceChildren();
  getDefaultStore().set(backgroundAudioPlayingAtom, false);
});

test("a press on one film stops the other, and what waits goes on waiting", async () => {
  const { manager, a, b, c, listPlaying } = createPlayers();
  await manager.play(a.player);
  manager.autoPlay(c.player);
  await manager.play(b.player);
  // b owns the slot before a is stopped, so a's release doesn't start c.
  expect(listPlaying()).toEqual(["b"]);
  expect(manager.pendingAutoPlayRequest?.media).toBe(c.player);
  // Frees the slot, which starts c at once, and only then stops b.
  manager.pause(b.player);
  expect(listPlaying()).toEqual(["c"]);
});

test("a film that waited starts only while it is still wanted", async () => {
  const { manager, a, c, listPlaying } = createPlayers();
  await manager.play(a.player);
  // canPlay is asked when the turn comes, not when the film is put in the queue.
  manager.autoPlay(c.player, () => false);
  manager.pause(a.player);
  expect(listPlaying()).toEqual([]);
});

test("a film that left the page blocks nobody", async () => {
  const { manager, a, c, listPlaying } = createPlayers();
  await manager.play(a.player);
  a.frame.remove();
  manager.autoPlay(c.player);
  // Nobody told a to pause, so it still counts as playing: hence toContain and not an exact list.
  expect(listPlaying()).toContain("c");
  expect(manager.currentMedia).toBe(c.player);
});

test("while a sound plays in the background no film starts by itself", async () => {
  const { manager, a, c, listPlaying } = createPlayers();
  manager.playAudioBackground("https://media.example/song.mp3");
  await manager.play(a.player);
  // While a plays and the flag is set, c isn't even queued, so the pause that follows has nobody
  // to start.
  manager.autoPlay(c.player);
  manager.pause(a.player);
  expect(listPlaying()).toEqual([]);
});

test("news that comes late takes nobody's turn", async () => {
  const { a, b, listPlaying } = createPlayers();
  await mediaManager.play(a.player);
  await mediaManager.play(b.player);
  // What a's own "play" event leads to, once it arrives.
  reportPlayback(a.player);
  // By now a is paused, so the report counts as a pause of a medium that isn't current and changes
  // nothing.
  expect(listPlaying()).toEqual(["b"]);
  expect(mediaManager.currentMedia).toBe(b.player);
  mediaManager.pause(b.player);
});

test("a start that the browser refuses gives the turn to the next", async () => {
  const { manager, c, listPlaying } = createPlayers();
  vi.spyOn(console, "error").mockImplementation(() => {});
  const broken = document.body.appendChild(document.createElement("audio"));
  // Not awaited: without a source the start stays unanswered, and that alone makes c wait although
  // nothing plays.
  const started = manager.play(broken);
  manager.autoPlay(c.player);
  expect(listPlaying()).toEqual([]);
  // Data that can't be decoded makes play() reject, which frees the slot for c.
  broken.src = "data:audio/wav,broken";
  await started;
  await expect.poll(listPlaying).toEqual(["c"]);
});
