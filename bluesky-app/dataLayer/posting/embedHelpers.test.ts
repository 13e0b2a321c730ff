/*
 * Checks that links to pages of the app are read as records, and that a GIF keeps its size and alt
 * text on the way into a link card, or into a draft's link and back. The record cases run against
 * a stubbed handle resolver and list loader, the GIF cases on plain values. Hosts come from the
 * config, so the expected addresses follow whatever is set there.
 */
import { describe, expect, it, test } from "vitest";
import {
  KLIPY_GIF_HOSTNAME,
  TENOR_GIF_HOSTNAME,
  TENOR_GIF_PROXY_URL,
  WEB_APP_URL,
} from "../../core/config.ts";
import type { GifObject } from "../../core/wire.ts";
import {
  buildGifDraftUri,
  buildGifExternal,
  gifProxyUrl,
  parseAltFromGifDescription,
  parseGifFromUrl,
  parseRecordLink,
  resolveRecordFromLink,
  restoreGifFromDraftUri,
} from "./embedHelpers.ts";

describe("record links", () => {
  // The patterns are anchored at both ends and see just the path: a query or hash does no harm,
  // while a closing slash, a further segment such as `/quotes` or an underscore in the key leaves
  // no match.
  test.each([
    ["/profile/ana.com/post/3k2a", "app.bsky.feed.post"],
    ["/profile/did:plc:ana/feed/hot?x=1#y", "app.bsky.feed.generator"],
    ["/profile/ana.com/lists/3k2a", "app.bsky.graph.list"],
    ["/starter-pack/ana.com/3k2a", "app.bsky.graph.starterpack"],
    ["/profile/ana.com/post/3k2a/", undefined],
    ["/profile/ana.com/post/3k2a/quotes", undefined],
    ["/profile/ana.com/post/3k_2a", undefined],
    ["/search", undefined],
  ])("%s is a link to %s", (path, collection) => {
    expect(parseRecordLink(`${WEB_APP_URL}${path}`)?.collection).toBe(collection);
  });

  it("on other hosts are links like any other", () => {
    expect(parseRecordLink("https://example.com/profile/ana.com/post/3k2a")).toBeNull();
    expect(parseRecordLink("no address")).toBeNull();
  });

  it("load the record, and ask for the account only by its handle", async () => {
    const asked: string[] = [];
    const options = {
      identityResolver: {
        // A handle other than ana.com resolves to null, which has to end in an error that names
        // the handle.
        resolveHandle: async (handle: string) => {
          asked.push(handle);
          return handle === "ana.com" ? "did:plc:ana" : null;
        },
      },
      dataLayer: {
        declarative: { ensureList: async (uri: string) => ({ uri, name: "Friends" }) },
      },
    } as unknown as Parameters<typeof resolveRecordFromLink>[1];
    const load = (path: string) => resolveRecordFromLink(`${WEB_APP_URL}${path}`, options);
    const list = { $type: "app.bsky.graph.defs#listView", uri: "at://did:plc:ana/app.bsky.graph.list/1" };
    expect(await load("/profile/ana.com/lists/1")).toMatchObject(list);
    expect(await load("/profile/did:plc:ana/lists/1")).toMatchObject(list);
    await expect(load("/profile/gone.com/lists/1")).rejects.toThrow("gone.com");
    await expect(load("/search")).rejects.toThrow("Not a record link: ");
    // The path that holds a DID skips the resolver, and `/search` fails before it is reached, so
    // two of the four loads show up here.
    expect(asked).toEqual(["ana.com", "gone.com"]);
  });
});

describe("GIFs", () => {
  const klipy = `https://${KLIPY_GIF_HOSTNAME}/ii/x`;
  const tenor = `https://${TENOR_GIF_HOSTNAME}/AAAAC/cat.gif`;
  const gif: GifObject = {
    id: "1",
    title: "Cat",
    media_formats: {
      gif: { url: `${klipy}/cat.gif`, dims: [200, 100] },
      mp4: { url: `${klipy}/cat-m.mp4` },
      preview: { url: tenor },
    },
  };

  it("are posted with their size, and one provider's with the names of its videos", () => {
    // A blank alt text counts as none, so the provider's title follows `ALT: `. There is no webm
    // file, and a name that is null is left out of the query.
    expect(buildGifExternal({ gif, alt: " " })).toEqual({
      url: `${klipy}/cat.gif?hh=100&ww=200&mp4=cat-m`,
      title: "Cat",
      description: "ALT: Cat",
      image: `${TENOR_GIF_PROXY_URL}/AAAAC/cat.gif`,
    });
    // Without a `gif` format `tinygif` is taken, and without a preview the card has no picture.
    const plain = { id: "2", media_formats: { tinygif: { url: tenor, dims: [20, 10] } } };
    expect(buildGifExternal({ gif: plain, alt: "" })).toEqual({
      url: `${tenor}?hh=10&ww=20`,
      title: "",
      description: "ALT: ",
      image: null,
    });
    const sizeless = { id: "3", media_formats: { gif: { url: tenor, dims: [0, 10] } } };
    expect(buildGifExternal({ gif: sizeless, alt: "" })).toBeNull();
  });

  it("come back from a draft with their size, alt text and other query", () => {
    const media = { url: `${tenor}?token=1`, dims: [20, 10] };
    const picked = { gif: { id: "4", media_formats: { gif: media } }, alt: " A & B 😀 " };
    const link = buildGifDraftUri(picked) ?? "";
    // The address already has a query, so the size is joined on with `&` and not with a second
    // question mark.
    expect(link.startsWith(`${tenor}?token=1&ww=20&hh=10&alt=`)).toBe(true);
    const restored = restoreGifFromDraftUri(link);
    expect(restored && buildGifExternal(restored)).toMatchObject({
      url: `${tenor}?token=1&hh=10&ww=20`,
      description: "Alt: A & B 😀",
    });
    expect(restored?.gif.media_formats.gif?.url).toBe(`${tenor}?token=1`);
    // Once the last parameter is deleted, the question mark goes too, so the address equals the
    // provider's own.
    expect(restoreGifFromDraftUri(`${tenor}?ww=20&hh=10`)?.gif.media_formats.gif?.url).toBe(tenor);
  });

  // A missing `ww` reads as `Number(null)`, which is 0 and fails just as the written `hh=0` does.
  // The last link has a size and fails by its host.
  test.each([`${klipy}/cat.gif?ww=20&hh=0`, `${klipy}/cat.gif?hh=10`, "https://example.com/a.gif?ww=1&hh=1"])(
    "%s is no GIF",
    (link) => expect(parseGifFromUrl(link)).toBeNull(),
  );

  test("other pictures are not loaded through the proxy", () => {
    expect(gifProxyUrl("https://example.com/a.gif")).toBe("https://example.com/a.gif");
    expect(gifProxyUrl("")).toBeNull();
  });

  // Letter case tells the two prefixes apart; `alt: ` is neither of them, so that text stays
  // whole.
  test.each([
    ["Alt: mine", { isPreferred: true, alt: "mine" }],
    ["ALT: theirs", { isPreferred: false, alt: "theirs" }],
    ["alt: whole", { isPreferred: false, alt: "alt: whole" }],
    [undefined, { isPreferred: false, alt: "" }],
  ])("the description %s reads %j", (description, expected) => {
    expect(parseAltFromGifDescription(description)).toEqual(expected);
  });
});
