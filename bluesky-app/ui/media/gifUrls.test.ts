import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  KLIPY_GIF_HOSTNAME,
  KLIPY_GIF_PROXY_HOSTNAME,
  TENOR_GIF_HOSTNAME,
  TENOR_GIF_PROXY_URL,
} from "../../core/config.ts";
import { getTenorGifPlayerUri, isGifUrl, parseKlipyGif } from "./gifUrls.ts";

const TENOR = `https://${TENOR_GIF_HOSTNAME}`;
const KLIPY = `https://${KLIPY_GIF_HOSTNAME}/ii`;
const KLIPY_PROXY = `https://${KLIPY_GIF_PROXY_HOSTNAME}/ii`;
const openIn = (browser: "Chrome" | "Safari") =>
  vi.stubGlobal("navigator", {
    userAgent: browser === "Chrome" ? "Chrome/140.0 Safari/537.36" : "Version/18.0 Safari/605.1.15",
  });

beforeEach(() => openIn("Chrome"));
afterEach(() => vi.unstubAllGlobals());

test("an animated file is replaced by the film that the browser plays best", () => {
  const tenor = `${TENOR}/xyzAAAAC/cat.gif?hh=1#f`;
  const klipy = `${KLIPY}/a/b/cat.gif?ww=480&hh=270&webm=small&mp4=tiny&v=2#f`;
  expect(getTenorGifPlayerUri(tenor)).toBe(`${TENOR_GIF_PROXY_URL}/xyzAAAP3/cat.webm`);
  expect(parseKlipyGif(klipy)).toEqual({
    videoUri: `${KLIPY_PROXY}/a/b/small.webm?v=2#f`,
    aspectRatio: 480 / 270,
  });
  openIn("Safari");
  expect(getTenorGifPlayerUri(tenor)).toBe(`${TENOR_GIF_PROXY_URL}/xyzAAAP1/cat.mp4`);
  expect(parseKlipyGif(klipy)).toMatchObject({ videoUri: `${KLIPY_PROXY}/a/b/tiny.mp4?v=2#f` });
});

test("without a film the picture itself comes through the proxy", () => {
  expect(parseKlipyGif(`${KLIPY}/cat.GIF?ww=1&hh=2`)).toEqual({
    imageUri: `${KLIPY_PROXY}/cat.GIF`,
    aspectRatio: 0.5,
  });
});

test("the name of a film cannot lead to another path of the proxy", () => {
  for (const name of ["../../admin", "..%2Fadmin", "a?b#c"]) {
    const gif = parseKlipyGif(`${KLIPY}/a/cat.gif?ww=1&hh=1&webm=${encodeURIComponent(name)}`);
    const { pathname, search } = new URL(gif && "videoUri" in gif ? gif.videoUri : "");
    expect(pathname).toMatch(/^\/ii\/a\/[^/]+\.webm$/);
    expect(search).toBe("");
  }
});

test.each([
  "not an address",
  `${TENOR}/xyz/cat.gif`,
  `${TENOR}/xyzAAAAC`,
  `https://${TENOR_GIF_HOSTNAME}.example/xyzAAAAC/cat.gif`,
  `${KLIPY}/cat.png?ww=1&hh=1`,
  `${KLIPY}/cat.gif?ww=1&hh=0`,
  `${KLIPY}/cat.gif?hh=1`,
  `https://${KLIPY_GIF_HOSTNAME}/other/cat.gif?ww=1&hh=1`,
])("%s is an ordinary link", (uri) => expect(isGifUrl(uri)).toBe(false));
