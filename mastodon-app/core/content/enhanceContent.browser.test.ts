/*
 * Runs `enhanceContent` in a real page and checks what comes out: links, names, code, hashtag
 * paragraphs, very long texts and custom emoji. Most tests put HTML in, set the result as
 * `innerHTML` and read elements or text back from the DOM, so they depend on how the browser
 * parses it. The sizes in the tests of long texts are chosen to fall just beyond or well within
 * the limits of the steps, and change together with them.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { emojifyText } from "./emojifyText.ts";
import { enhanceContent } from "./enhanceContent.ts";
import { getVisibleTextLength } from "./getVisibleTextLength.ts";

const link = (text: string, address = "https://a.example/") => `<a href="${address}">${text}</a>`;

/** The result as people see it, with code named. */
function outline(html: string): string {
  const container = document.createElement("div");
  container.innerHTML = html;
  // Code inside other code gets no brackets of its own, so each outermost piece is named once.
  for (const element of container.querySelectorAll("pre, code:not(code code)")) {
    element.before(`[${element.localName} `);
    element.after("]");
  }
  return container.textContent ?? "";
}

// Several tests draw into the page itself and then search the whole document, so nothing may stay
// from the test before.
afterEach(() => document.body.replaceChildren());

describe("links", () => {
  it("open outside and keep only the classes that mean something", () => {
    expect(enhanceContent('<p><a class="u-url ellipsis" href="https://a.example/">a</a> b</p>')).toBe(
      '<p><a class="u-url" href="https://a.example/" target="_blank">a</a> b</p>',
    );
  });

  it("show the telling part of an address", () => {
    // The shown part is 28 letters, the fox and the dot: 30 characters, as the pattern counts a
    // surrogate pair as one. Counted in UTF-16 units, the cut would fall before the dot.
    const address = `https://www.${"a".repeat(28)}🦊.${"b".repeat(20)}`;
    const html = enhanceContent(link(address));
    expect(html).toContain(
      `<span class="invisible">https://www.</span><span class="ellipsis">${"a".repeat(28)}🦊.</span>`,
    );
    // The hidden parts are still text in the link, so the three spans together give the whole
    // address.
    expect(outline(html)).toBe(address);
    expect(getVisibleTextLength(html)).toBe(31);
  });
});

it.each([
  ["a lone name", ["@ann"], ["@ann"]],
  [
    "one person twice, another of that name between",
    ["@ann@a.ex", "@ann@b.ex", "@ann@a.ex", "@ann"],
    ["@ann", "@ann@b.ex", "@ann", "@ann"],
  ],
  ["full-width signs", ["＠ann", "＃猫"], ["＠ann", "＃猫"]],
  ["keycaps", ["#\uFE0F\u20E3cats"], ["#\uFE0F\u20E3cats"]],
  ["markup that looks like a tag", ["@&lt;b&gt;x"], ["@<b>x"]],
])("calls people by their shortest name: %s", (_what, texts, shown) => {
  const container = document.createElement("div");
  // All links go through one call, because names are remembered for one text only; in separate
  // calls each person would be the first of that name.
  container.innerHTML = enhanceContent(texts.map((text) => link(text)).join(" "));
  const links = [...container.querySelectorAll("a.mention")];
  expect(links.map((element) => element.textContent)).toEqual(shown);
  // The sign stays outside the span, so the span is the last element even where a domain is shown.
  expect(links.every((element) => element.lastElementChild?.localName === "span")).toBe(true);
  expect(links.map((element) => element.matches(".hashtag"))).toEqual(
    texts.map((text) => /^[#＃]/.test(text)),
  );
});

// The square brackets come from `outline`. Fences with a list between them stay text, and so does
// a backtick without a partner.
it.each([
  ["<p>```<br>let a;<br>```</p>", "[pre [code ```\nlet a;\n```]]"],
  ["<p>```js</p><p>a &lt; b</p>\n<p>```</p><p>after</p>", "[pre [code ```js\n\na < b\n\n```]]\nafter"],
  [
    "<p>```</p><p>one</p><p>```</p><p>```</p><p>two</p><p>```</p>",
    "[pre [code ```\n\none\n\n```]][pre [code ```\n\ntwo\n\n```]]",
  ],
  ["<p>```js</p><p>a</p><ul><li>b</li></ul><p>```</p>", "```jsab```"],
  ["<p>Run `a &lt;b&gt;` then `c`, not `</p>", "Run [code `a <b>`] then [code `c`], not `"],
])("finds code in %s", (html, shown) => {
  expect(outline(enhanceContent(html))).toBe(shown);
});

it("links people of a network that answers no server, and nobody else", () => {
  // A comma may follow the name. In x.community a letter follows x.com, and in x.com.example a dot
  // with a letter, so neither is a match.
  const html = enhanceContent("<p>@ann@twitter.com @ben@x.com, @cid@x.community @dan@x.com.example</p>");
  expect(html.match(/href="[^"]+"/g)).toEqual(['href="https://x.com/ann"', 'href="https://x.com/ben"']);
});

// More than three hashtags mark a paragraph by themselves, two or three only right after a marked
// one. With 4, 2, 1, 2 the single hashtag ends the row, so the last two count as alone.
it.each([
  ["four hashtags", [4], [true]],
  ["two, alone", [2], [false]],
  ["two after a marked paragraph", [4, 2, 1, 2], [true, true, false, false]],
])("marks paragraphs of nothing but %s", (_what, counts, marked) => {
  const container = document.createElement("div");
  // The line break and the space after each link don't count as other content.
  container.innerHTML = enhanceContent(
    counts.map((count) => `<p>${`${link("#tag")}<br> `.repeat(count)}</p>`).join(""),
  );
  expect([...container.children].map((element) => element.matches(".hashtag-stuffing"))).toEqual(marked);
  // The word before them makes it a paragraph to be read, however many hashtags follow.
  expect(enhanceContent(`<p>See ${link("#tag").repeat(5)}</p>`)).not.toContain("stuffing");
});

it("parts long texts at spaces, and what has none anywhere but inside a letter or an emoji", () => {
  /** How long the texts before the places are */
  const draw = (html: string) => {
    document.body.innerHTML = enhanceContent(html);
    return [...document.querySelectorAll("wbr")].map((end) => end.previousSibling?.textContent?.length);
  };
  // The sentence has 18 characters. Position 1000 comes right after a space; the next part is full
  // at 2000, but the first space after that ends at 2004, which makes 1004.
  expect(draw(`<p>${"Bread and butter. ".repeat(120)}</p>`)).toEqual([1000, 1004]);
  expect(document.body.textContent).toBe("Bread and butter. ".repeat(120));
  // Without spaces a part ends after 2000 characters, counted on through the elements: 2000 is 200
  // into the seventh, 4000 is 100 into the fourteenth.
  expect(draw(`<p>${`<b>${"…".repeat(300)}</b>`.repeat(15)}</p>`)).toEqual([200, 100]);
  // Position 2000 lies between an accent and the next letter, where a border is allowed; one place
  // later it would tear a letter from its accent.
  expect(draw(`<p>${"a\u0301".repeat(1200)}</p>`)).toEqual([2000]);
  // Each border in these emoji touches half of a surrogate pair, so no length is enough to part
  // them.
  expect(draw(`<p>${"👩‍👩‍👧".repeat(1000)}</p>`)).toEqual([]);
  // Joiners rule out the careful choice at 2000, so the part goes on to 3000, where only
  // surrogates are still spared.
  expect(draw(`<p>${"…\u200d".repeat(2000)}</p>`)).toEqual([3000]);
});

it("gives a paragraph without an end one direction, and leaves others that of each line", () => {
  // One run is 3600 characters, so ten of them pass the limit of 20,000 and a single one doesn't.
  const words = "Bread and butter. ".repeat(200);
  const draw = (html: string) => {
    document.body.innerHTML = enhanceContent(html);
    return document.querySelectorAll("[dir=auto]").length;
  };
  expect(draw(`<p><b>${words}</b>${words.repeat(9)}</p><p>לחם</p>`)).toBe(1);
  // In a list item a line break in the text is only a space, so it doesn't start the count anew as
  // it does in a paragraph.
  expect(draw(`<ul><li>${`${words}\n`.repeat(10)}</li></ul>`)).toBe(1);
  for (const end of ["\n", "<br>", "</p><p>"]) expect(draw(`<p>${(words + end).repeat(10)}</p>`)).toBe(0);
});

it("leaves only the beginning of a text that changes its direction for each letter", () => {
  const show = (html: string) => {
    document.body.innerHTML = enhanceContent(html);
    return document.body.textContent;
  };
  // There are 100,000 turns where 20,000 are allowed, so 10,000 characters and the ellipsis are
  // left.
  expect(show(`<p>${"אa".repeat(100_000)}</p>`)).toHaveLength(10_001);
  // Each repetition has one turn, from ה to b, as the year follows a Latin word. 7000 turns stay
  // below the limit although the text is long.
  const article = "לחם וחמאה (bread) 2026. ".repeat(7000);
  expect(show(`<p>${article}</p>`)).toBe(article);
});

it("leaves of a text with more parts than anybody writes the words and lines", () => {
  const emojis = [{ shortcode: "a", url: "https://a.example/a.png" }];
  const count = (html: string) => {
    document.body.innerHTML = enhanceContent(html, { emojis });
    // Borders in long runs are left out of the count, since they come from the length and not from
    // the markup.
    return document.querySelectorAll(":not(wbr)").length;
  };
  expect(count("<p>One &lt;b&gt;</p><p>two</p>".repeat(4000))).toBeLessThan(100);
  expect(document.body.textContent).toMatch(/^One <b>\n\ntwo\n\nOne/);
  expect(count("<p>One</p>".repeat(30_000))).toBeLessThan(100);
  expect(document.body.textContent).not.toContain("\n");
  // Repeated 30,000 times, the sign of each part is beyond the 5000 that are still looked at, so
  // the step is skipped. With 300 each part becomes an element.
  for (const part of [":a: ", "`a` ", "@ann@x.com "]) {
    expect(count(`<p>${part.repeat(30_000)}</p>`)).toBeLessThan(100);
    expect(count(`<p>${part.repeat(300)}</p>`)).toBeGreaterThan(300);
  }
});

it("gives everybody nodes of their own", async () => {
  const finish = vi.fn();
  const take = () => enhanceContent("loose <b>text</b>", { returnDOM: true, postEnhanceDOM: finish });
  const [first, second] = [take(), take()];
  // Appending empties a fragment. If both calls had given the same one, the second would add
  // nothing and the text would be there once.
  document.body.append(first);
  document.body.append(second);
  expect(document.body.innerHTML).toBe("<span>loose </span><b>text</b>".repeat(2));
  // The callbacks were queued as microtasks before this one, so they have run when the test goes
  // on.
  await Promise.resolve();
  expect(finish).toHaveBeenCalledTimes(2);
});

it("draws emoji in text, also in a link, and marks those with more to show", async () => {
  // The picture is in its address, so it has a known size and needs no server.
  const draw = (size: number) =>
    `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}"/>`)}`;
  const emojis = [
    { shortcode: "big", url: draw(64), staticUrl: draw(64) },
    { shortcode: "small", url: draw(20) },
  ];
  // Only two become emoji: :none: is not in the list, and the name in `alt` is an attribute, not
  // text.
  const html = `<p>:big: <a href="https://a.example/">:small:</a> :none: <img alt=":big:" width="4" height="2" src="https://a.example/a.png"></p>`;
  document.body.innerHTML = enhanceContent(html, { emojis });
  const [big, small] = document.querySelectorAll<HTMLElement>(".shortcode-emoji");
  expect(document.querySelectorAll(".shortcode-emoji")).toHaveLength(2);
  // The marks may come later than the elements, so this asks until they are there.
  await expect.poll(() => [big?.dataset.isLarger, small?.dataset.isLarger]).toEqual(["true", "false"]);
  // Leaves out drawn emoji, which could have the same `alt`.
  const picture = document.querySelector<HTMLElement>('img[alt=":big:"]:not(.emoji)');
  expect(picture?.style.getPropertyValue("--original-aspect-ratio")).toBe("4/2");
  expect(emojifyText("a:b", emojis)).toBe("a:b");
});
