import { describe, expect, it, test } from "vitest";
import { growsQuadratically } from "../../../tools/growth.ts";
import { sliceByByte } from "../utils.ts";
import {
  type DetectedFacet,
  getFacetsFromText,
  getLinkUrlsFromText,
  getUnresolvedFacetsFromText,
  richTextToString,
  stripLeadingOrTrailingLink,
} from "./facetHelpers.ts";

/** The covered text, then what it stands for. */
function describeFacet(text: string, { index, features: [feature] }: DetectedFacet): string {
  const covered = sliceByByte(text, index.byteStart, index.byteEnd);
  if (!feature) return covered;
  if ("uri" in feature) return `${covered} > ${feature.uri}`;
  if ("tag" in feature) return `${covered} > ${feature.tag}`;
  return `${covered} > ${"handle" in feature ? feature.handle : feature.did}`;
}
const detect = (text: string) => getUnresolvedFacetsFromText(text).map((facet) => describeFacet(text, facet));

describe("links", () => {
  test.each<[string, ...string[]]>([
    ["Read example.com.", "example.com > https://example.com"],
    ["https://example.com/a。", "https://example.com/a > https://example.com/a"],
    ["https://example.com/a؟ نعم", "https://example.com/a > https://example.com/a"],
    ["見て https://example.com/a）。", "https://example.com/a > https://example.com/a"],
    ["看看 https://example.com/a，很有意思", "https://example.com/a > https://example.com/a"],
    ["example.com、それと", "example.com > https://example.com"],
    ["https://ja.example.com/東京", "https://ja.example.com/東京 > https://ja.example.com/東京"],
    ["詳しくはhttps://example.com/aを見て", "https://example.com/a > https://example.com/a"],
    [
      "https://example.com/JR東日本/さくら",
      "https://example.com/JR東日本/さくら > https://example.com/JR東日本/さくら",
    ],
    ["詳細（https://example.com/a）", "https://example.com/a > https://example.com/a"],
    [
      "一つ目はhttps://a.com、二つ目はhttps://b.com/b。",
      "https://a.com > https://a.com",
      "https://b.com/b > https://b.com/b",
    ],
    ["https://example.comを見て", "https://example.com > https://example.com"],
    ["example.com에서 봤어요", "example.com > https://example.com"],
    ["https://例え.jp/", "https://例え.jp/ > https://例え.jp/"],
    ["(https://example.com/a)", "https://example.com/a > https://example.com/a"],
    ["https://a.com/x_(y_(z))", "https://a.com/x_(y_(z)) > https://a.com/x_(y_(z))"],
    ["example.com... and on", "example.com.. > https://example.com.."],
    ["httpbin.org/get", "httpbin.org/get > https://httpbin.org/get"],
    ["one\nexample.com", "example.com > https://example.com"],
    ["日本語😀 example.com", "example.com > https://example.com"],
    ["Https://Example.com/A", "Https://Example.com/A > https://Example.com/A"],
    ["my-site.com"],
    ["readme.txt"],
    ["addresses begin with https://."],
    ["(https://)"],
    ["https:///etc"],
  ])("%s", (text, ...expected) => {
    expect(detect(text)).toEqual(expected);
  });
});

describe("tags", () => {
  test.each<[string, ...string[]]>([
    ["é #abc", "#abc > abc"],
    ["#1"],
    ["#1a!!!", "#1a > 1a"],
    ["#a#b", "#a#b > a#b"],
    ["＃日本", "＃日本 > 日本"],
    ["#c++", "#c++ > c++"],
    ["#️⃣ 1"],
    ["(#no)"],
    [`#${"a".repeat(64)}!`, `#${"a".repeat(64)} > ${"a".repeat(64)}`],
    [`#${"a".repeat(65)}`],
    ["($aapl) $tsla’s", "$aapl > $AAPL", "$tsla > $TSLA"],
    ["$toolong $1abc $aa$bb"],
  ])("%s", (text, ...expected) => {
    expect(detect(text)).toEqual(expected);
  });

  it("have offsets in bytes", () => {
    expect(getUnresolvedFacetsFromText("é #abc")[0]?.index).toEqual({ byteStart: 3, byteEnd: 7 });
  });
});

describe("mentions", () => {
  const identityResolver = {
    resolveHandle: async (handle: string) => {
      if (handle === "broken.com") throw new Error("offline");
      return handle === "Ana.com" ? "did:plc:ana" : null;
    },
  };

  test.each<[string, ...string[]]>([
    ["Thanks @Ana.com.", "@Ana.com > Ana.com"],
    ["(@ana.com)", "@ana.com > ana.com"],
    ["＠ana.com", "＠ana.com > ana.com"],
    ["@ana and @ana.nowhere"],
    ["write to me@ana.org"],
  ])("%s", (text, ...expected) => {
    expect(detect(text)).toEqual(expected);
  });

  it("link to an account, or stay plain where none is found", async () => {
    const text = "@Ana.com @gone.com @broken.com #tag";
    const facets = await getFacetsFromText(text, identityResolver);
    expect(facets.map((facet) => describeFacet(text, facet))).toEqual([
      "#tag > tag",
      "@Ana.com > did:plc:ana",
    ]);
  });
});

test("a run of punctuation takes no longer for each character when it is long", () => {
  const write = (size: number) => `#${"!".repeat(size)}a${"!".repeat(size)}a ${"(".repeat(size)}`;
  expect(growsQuadratically((size) => getUnresolvedFacetsFromText(write(size)))).toBe(false);
});

test.each([
  ["example.com   look", "look"],
  ["look\nexample.com ", "look"],
  ["look, example.com is here", "look, example.com is here"],
  ["example.com example.com", "example.com"],
])("the message %j without its link reads %j", (text, rest) => {
  const [url = ""] = getLinkUrlsFromText(text);
  expect(stripLeadingOrTrailingLink(text, url)).toBe(rest);
});

test("a shortened link is written out, one beyond the text or before the last is not", () => {
  const link = (byteStart: number, byteEnd: number, uri: string) => ({
    index: { byteStart, byteEnd },
    features: [{ $type: "app.bsky.richtext.facet#link" as const, uri }],
  });
  const facets = [
    link(10, 99, "https://beyond.com"),
    link(3, 10, "https://a.com/long"),
    link(4, 6, "https://no.com"),
  ];
  expect(richTextToString("é a.com/l… end", facets)).toBe("é https://a.com/long… end");
});
