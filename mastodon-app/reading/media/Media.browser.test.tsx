/*
 * Draws previews and originals in a real browser and makes their sources fail, by dead data or by
 * error events sent by hand. The tests follow the order of the fallbacks: first address, second
 * address, then a link to the file, and back to the start once the network returns. Others cover
 * motion, captions, sizes and addresses made from local files.
 */
import { act } from "preact/test-utils";
import { afterEach, expect, it, onTestFinished } from "vitest";
import { cdp } from "vitest/browser";
import { clearPage, createPicture, draw, find } from "../../core/kit/testPage.tsx";
import { Media } from "./Media.tsx";
import type { Attachment } from "./mediaKind.ts";
import { OriginalMedia } from "./OriginalMedia.tsx";

/**
 * An empty meta means that no size, focus or duration is known unless a test adds it.
 */
const createFile = (more: object) =>
  ({ id: "1", type: "image", description: "A pier", meta: {}, ...more }) as Attachment;

afterEach(clearPage);

it("a dead picture is asked for at its two addresses, then offers the file, and is asked for again when the network is back", async () => {
  const failed: string[] = [];
  const note = ({ target }: Event) => {
    if (target instanceof HTMLImageElement) failed.push(target.getAttribute("src") ?? "");
  };
  // Error events of pictures don't bubble, so the document hears them only while capturing.
  document.addEventListener("error", note, true);
  onTestFinished(() => document.removeEventListener("error", note, true));
  const dead = "data:image/png;base64,AAAA";
  const url = "https://one.example/file.png";
  draw(
    <Media media={createFile({ previewUrl: dead, url, previewRemoteUrl: `${dead}AA`, remoteUrl: null })} />,
  );
  await expect.poll(() => document.querySelector<HTMLAnchorElement>(".btn")?.href, { interval: 1 }).toBe(url);
  expect(failed).toEqual([dead, `${dead}AA`]);
  // Coming online clears the failure and mounts a new preview, which starts again at the first
  // address.
  act(() => void dispatchEvent(new Event("online")));
  // It is dead still, and may have gone again by now.
  await expect.poll(() => failed.slice(2)).toEqual([dead, `${dead}AA`]);
});

it("a short film stands still for whoever wants no motion, until it is pointed at", async () => {
  const devTools = cdp() as { send(method: string, parameters: object): Promise<unknown> };
  const want = (value: string) =>
    devTools.send("Emulation.setEmulatedMedia", { features: [{ name: "prefers-reduced-motion", value }] });
  // An empty value ends the emulation, so that later tests see the browser's own setting.
  onTestFinished(() => void want(""));
  const film = createFile({ type: "gifv", url: "data:video/mp4," });
  for (const [value, playsItself] of [
    ["no-preference", true],
    ["reduce", false],
  ] as const) {
    await want(value);
    clearPage();
    draw(<Media media={film} autoAnimate />);
    // Drawn with autoAnimate both times, so the motion setting alone decides.
    expect(find<HTMLVideoElement>("video").autoplay).toBe(playsItself);
  }
});

it("a corrected description shows", () => {
  const file = createFile({ previewUrl: createPicture(4) });
  draw(<Media media={file} showCaption />);
  // Id and url stay the same: only the memo's comparison of descriptions lets this second drawing
  // through.
  draw(<Media media={{ ...file, description: "A bridge" }} showCaption />);
  expect(find("figcaption").textContent).toBe("A bridge");
});

it("a picture of unknown size gets the size that it has", async () => {
  draw(<Media media={createFile({ previewUrl: createPicture(100) })} />);
  // Nothing in meta gives a size, so the 100 by 100 comes from the loaded picture.
  await expect.poll(() => find(".media").style.aspectRatio).toBe("100 / 100");
});

it("a sound whose picture is dead does without it", async () => {
  draw(<Media media={createFile({ type: "audio", previewUrl: "data:image/png;base64,AAAA" })} />);
  // There is no second address here, so the first error already removes the picture, while the box
  // and its badge stay.
  await expect.poll(() => document.querySelector(".media img")).toBeNull();
  expect(find(".media").textContent).toContain("ALT");
});

it.each(["image", "gifv", "video", "audio"])(
  "of a file of the kind %s the other copy opens when one is gone, and without either the file is offered",
  async (type) => {
    const [own, remote] = ["http://localhost:9/own", "http://localhost:9/remote"];
    draw(<OriginalMedia media={createFile({ type, url: own, remoteUrl: remote })} />);
    const player = find<HTMLImageElement | HTMLMediaElement>(".media-original :is(img, video, audio)");
    const first = player.src;
    act(() => void player.dispatchEvent(new Event("error")));
    // Sorted, because either copy may be the one tried first; the test only asks that both get
    // their turn.
    expect([first, player.src].sort()).toEqual([own, remote]);
    act(() => void player.dispatchEvent(new Event("error")));
    const getLink = () => document.querySelector<HTMLAnchorElement>(".media-file")?.href;
    // The file offered is the copy that was tried first, not the one that failed last.
    expect(getLink()).toBe(first);
    act(() => void dispatchEvent(new Event("online")));
    // Back online, the player starts over with its first copy and the link is gone.
    expect([player.src, getLink()]).toEqual([first, undefined]);
  },
);

it("a picture that was chosen a moment ago is shown, and no link leads to it", async () => {
  const url = URL.createObjectURL(await (await fetch(createPicture(4))).blob());
  draw(<OriginalMedia media={createFile({ url, previewUrl: url })} />);
  await expect.poll(() => find<HTMLImageElement>("img").naturalWidth).toBe(4);
  clearPage();
  // From here on the address is dead, though it looks the same as before.
  URL.revokeObjectURL(url);
  draw(<OriginalMedia media={createFile({ url, previewUrl: url })} />);
  await expect.poll(() => find("img").getAttribute("src")).toBeFalsy();
  // A blob address must not be offered as a file to open.
  expect(document.querySelector("a")).toBeNull();
});
