/*
 * Runs the players in a real browser with media made on the spot: a silent WAV file written byte
 * by byte and a short film recorded from a canvas. Both get blob addresses, which have no file
 * ending, so the players must find out the kind themselves. Failures come from an address that
 * leads nowhere or from events dispatched by hand. Most expectations poll, since loading, playing
 * and scrolling take their time.
 */
import { getDefaultStore } from "jotai";
import { useRef } from "react";
import { beforeAll, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { backgroundAudioPlayingAtom } from "../../providers/contexts/backgroundAudioPlayingAtom.ts";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { ListEntry } from "../../ui/lists/ListEntry.tsx";
import { VideoNote } from "../kinds/VideoNote.tsx";
import { AudioPlayer } from "./AudioPlayer.tsx";
import { MediaPlayer } from "./MediaPlayer.tsx";
import { wrapper } from "./testWrapper.tsx";
import { useInView } from "./useInView.ts";

/** Silence. */
function createSound(seconds = 1): string {
  const rate = 8000;
  // One byte per sample on one channel, so one second takes 8000 bytes, and the file 8044 with its
  // header of 44.
  const size = rate * seconds;
  const bytes = new DataView(new ArrayBuffer(44 + size));
  const write = (offset: number, text: string) => {
    for (const [index, code] of new TextEncoder().encode(text).entries())
      bytes.setUint8(offset + index, code);
  };
  write(0, "RIFF");
  // This size leaves out the first 8 bytes: 44 + size - 8 is 36 + size. The `true` here and below
  // asks for little-endian order, which the format demands.
  bytes.setUint32(4, 36 + size, true);
  // The space at the end counts: it fills the fourth byte of the chunk's name, so that the next
  // field begins at 16.
  write(8, "WAVEfmt ");
  bytes.setUint32(16, 16, true);
  bytes.setUint16(20, 1, true);
  bytes.setUint16(22, 1, true);
  bytes.setUint32(24, rate, true);
  // Bytes per second, which equals the sample rate only because each sample is a single byte on a
  // single channel.
  bytes.setUint32(28, rate, true);
  bytes.setUint16(32, 1, true);
  bytes.setUint16(34, 8, true);
  write(36, "data");
  bytes.setUint32(40, size, true);
  // Samples of 8 bits are unsigned, so silence lies in the middle of the range, at 128 and not at
  // 0.
  for (let index = 44; index < bytes.byteLength; index++) bytes.setUint8(index, 128);
  return URL.createObjectURL(new Blob([bytes], { type: "audio/wav" }));
}

/** A few frames of one colour. */
async function createFilm(): Promise<string> {
  const canvas = Object.assign(document.createElement("canvas"), { width: 64, height: 32 });
  const context = canvas.getContext("2d");
  const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType: "video/webm" });
  const parts: Blob[] = [];
  recorder.ondataavailable = ({ data }) => parts.push(data);
  // The recorder hands over its last data before it reports the stop, so `parts` is complete only
  // once this has resolved. The listener is set up before anything can stop.
  const ended = new Promise((resolve) => recorder.addEventListener("stop", resolve));
  recorder.start();
  for (let frame = 0; frame < 10; frame++) {
    // Moves by a pixel each time, because the canvas stream takes a new frame only when something
    // is painted.
    context?.fillRect(frame, 0, 10, 10);
    await new Promise(requestAnimationFrame);
  }
  recorder.stop();
  await ended;
  return URL.createObjectURL(new Blob(parts, { type: "video/webm" }));
}

/**
 * Still empty while the tests are being declared, so they may read it only inside their own
 * functions.
 */
let film = "";
beforeAll(async () => {
  film = await createFilm();
});

test("an address without an ending becomes what it brings, or stays a link", async () => {
  await render(
    <>
      <MediaPlayer src={createSound()} />
      <MediaPlayer src={film} />
      <MediaPlayer src="https://nowhere.localhost:65000/film" />
    </>,
    { wrapper },
  );
  // The three players end differently: the dead address as a link, the sound with a play button
  // and one second left, the film as the only video.
  await expect.element(page.getByRole("link", { name: "nowhere" })).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Play", exact: true })).toBeVisible();
  await expect.element(page.getByText("0:01")).toBeVisible();
  await vi.waitFor(() => expect(document.querySelectorAll(".video > video")).toHaveLength(1));
});

test("a film is read aloud as its author has described it", async () => {
  // The tag ties the description to the film by its address, so the two must match exactly.
  const tags = [["imeta", `url ${film}`, "alt Snow falls on a red gate"]];
  const { wrapper: People } = createTestProviders();
  const note = createFakeEvent({ kind: 21, tags });
  await render(<VideoNote event={note} />, {
    wrapper: (props) => wrapper({ children: <People {...props} /> }),
  });
  await vi.waitFor(() => expect(page.getByLabelText("Snow falls on a red gate").query()).not.toBeNull());
});

test("sound switched on in one film is on in all", async () => {
  await render(
    [film, `${film}#2`].map((src) => <MediaPlayer key={src} src={src} />),
    { wrapper },
  );
  // The fragment gives the second film a `src` and key of its own, although both play the same
  // file.
  const listMuted = () => [...document.querySelectorAll("video")].map(({ muted }) => muted);
  await expect.poll(listMuted).toEqual([true, true]);
  const first = document.querySelector("video");
  // Setting this fires a volume change, which the player writes to the shared preference; the
  // other film is unmuted through its prop.
  if (first) first.muted = false;
  await expect.poll(listMuted).toEqual([false, false]);
});

test("a mini player whose sound is nowhere can still be closed", async () => {
  // Pretends that a small player is open, so that the last line can tell whether the button has
  // closed it.
  getDefaultStore().set(backgroundAudioPlayingAtom, true);
  await render(<AudioPlayer src="https://nowhere.localhost:65000/song.mp3" isMinimized />, { wrapper });
  await expect.element(page.getByRole("link", { name: "song.mp3" })).toBeVisible();
  await page.getByRole("button", { name: "Close" }).click();
  expect(getDefaultStore().get(backgroundAudioPlayingAtom)).toBe(false);
});

const getAudio = () => document.querySelector("audio");
const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

test("a recording that the network has interrupted goes on where it was, and can be stopped", async () => {
  await render(<AudioPlayer src={createSound(60)} />, { wrapper });
  await press("Play");
  // Going past 1 second first makes the later check for more than 0.5 mean something: a recording
  // that began anew would be near 0.
  await expect.poll(() => getAudio()?.currentTime).toBeGreaterThan(1);
  // Fired while the sound plays, so the player remembers to go on. The link then takes the
  // element's place until the network is back.
  getAudio()?.dispatchEvent(new Event("error"));
  await expect.poll(getAudio).toBeNull();
  window.dispatchEvent(new Event("online"));
  // This button exists only while the sound plays, so finding it proves that playback went on by
  // itself.
  await press("Pause");
  await expect.element(page.getByRole("button", { name: "Play", exact: true })).toBeVisible();
  expect(getAudio()?.currentTime).toBeGreaterThan(0.5);
});

test("a recording that was paused far away in a list is still where it was", async () => {
  await render(
    <>
      <ListEntry>
        <AudioPlayer src={createSound(60)} />
      </ListEntry>
      <div style={{ height: 9000 }} />
    </>,
    { wrapper },
  );
  await press("Play");
  await expect.poll(() => getAudio()?.currentTime).toBeGreaterThan(1);
  // What has the focus is kept.
  await userEvent.click(document.body);
  window.scrollTo(0, 8000);
  // Far from the view the entry drops its content, so the element seen after scrolling back is a
  // new one that got its position from outside.
  await expect.poll(getAudio).toBeNull();
  window.scrollTo(0, 0);
  await expect.poll(() => getAudio()?.currentTime).toBeGreaterThan(0.5);
});

/**
 * Starts about 500 pixels down: inside a view 800 high, outside one 390 high.
 */
function Box({ onReport }: { onReport: (isInView: boolean) => void }) {
  const box = useRef<HTMLDivElement>(null);
  useInView(box, onReport);
  return <div ref={box} style={{ marginTop: 500, height: 100 }} />;
}

test("turning a phone tells of no box that leaves the view until a finger moves the page", async () => {
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue("iPhone");
  await page.viewport(390, 800);
  const onReport = vi.fn();
  await render(<Box onReport={onReport} />);
  await expect.poll(() => onReport.mock.calls).toEqual([[true]]);
  await page.viewport(800, 390);
  // Leaves time for a wrong report to arrive; checking at once would pass even if one were on its
  // way.
  await new Promise((done) => setTimeout(done, 200));
  expect(onReport.mock.calls).toEqual([[true]]);
  window.dispatchEvent(new Event("touchmove"));
  await expect.poll(() => onReport.mock.lastCall).toEqual([false]);
  await page.viewport(1280, 800);
  vi.restoreAllMocks();
});
