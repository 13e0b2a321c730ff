import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../styles/base.css";
import "../styles/plugins.css";
import "../styles/post.css";
import type { IdentityResolver } from "../network/atproto.ts";
import { RenderedMarkdown } from "../views/plugins/rendered-markdown.ts";
import { HiddenRepliesSection } from "../views/postThread/hidden-replies-section.ts";
import { ModerationWarning } from "./disclosures/moderation-warning.ts";
import { MutedParentToggle } from "./disclosures/muted-parent-toggle.ts";
import { frames } from "./testKit.ts";
import { DetectedRichText } from "./text/detected-rich-text.ts";

const place = document.createElement("div");
const onClick = vi.fn((event: Event) => event.preventDefault());
for (const type of ["click", "auxclick"]) place.addEventListener(type, onClick);

function add<Item extends HTMLElement>(
  element: Item,
  attributes: Record<string, string> = {},
  ...children: Node[]
) {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
  element.append(...children);
  place.append(element);
  return element;
}
const makeButton = (label: string) => {
  const button = document.createElement("button");
  button.textContent = label;
  return button;
};
const getLinks = (element: Element) =>
  [...element.querySelectorAll("a")].map((link) => `${link.textContent} ${link.getAttribute("href")}`);

beforeEach(async () => {
  await page.viewport(1000, 800);
  document.body.append(place);
});
afterEach(() => {
  document.body.replaceChildren();
  place.replaceChildren();
  onClick.mockClear();
});

describe("covered content", () => {
  test("is opened and closed by keyboard, is the same as before, and stays open when it moves", async () => {
    const inner = makeButton("Inside");
    const warning = add(new ModerationWarning(), { label: "Rude" }, inner);
    expect(inner.checkVisibility()).toBe(false);
    expect(warning.textContent).not.toContain("Labeled by");
    await userEvent.keyboard("{Tab}a");
    expect(inner.checkVisibility()).toBe(false);
    await userEvent.keyboard(" ");
    expect(inner.checkVisibility()).toBe(true);
    const bar = page.getByRole("button", { name: "Rude" });
    await expect.element(bar).toHaveAttribute("aria-expanded", "true");
    place.prepend(warning);
    expect(inner.checkVisibility()).toBe(true);
    await userEvent.click(bar);
    expect(inner.checkVisibility()).toBe(false);
  });

  test("names who labelled it until it is opened", async () => {
    const named = add(new ModerationWarning(), { label: "Rude", labelerName: "the author." });
    expect(named.querySelector(".labeler-description")?.textContent).toBe("Labeled by the author.");
    expect(named.querySelector("a")).toBeNull();
    const linked = add(new ModerationWarning(), {
      label: "Loud",
      labelerName: "@l",
      labelerLink: "/profile/l",
    });
    expect(getLinks(linked)).toEqual(["@l /profile/l"]);
    await userEvent.click(page.getByRole("button", { name: "Loud" }));
    expect(linked.querySelector("a")?.checkVisibility()).toBe(false);
  });

  test("of a thread opens for good", async () => {
    const cases = [
      [new MutedParentToggle(), "Muted parent"],
      [new HiddenRepliesSection(), "Show more replies"],
    ] as const;
    for (const [element, label] of cases) {
      const inner = makeButton(`In ${label}`);
      add(element, {}, inner);
      await userEvent.click(page.getByText(label, { exact: true }));
      expect(inner.checkVisibility()).toBe(true);
      await expect.element(page.getByText(label, { exact: true })).not.toBeVisible();
    }
  });
});

describe("a text without marks of its own", () => {
  /** Resolves a handle when the test says so. */
  function makeResolver() {
    const answers = new Map<string, (did: string | null) => void>();
    const resolveHandle = (handle: string) =>
      new Promise<string | null>((resolve) => answers.set(handle, resolve));
    return { answers, resolver: { resolveHandle } as unknown as IdentityResolver };
  }

  test("shows links and tags; mentions stay plain where nobody can look them up", async () => {
    const text = add(new DetectedRichText(), { text: "Hi @ida.example, see fog.com #boats" });
    await frames();
    expect(getLinks(text)).toEqual(["fog.com https://fog.com/", "#boats /hashtag/boats"]);
    expect(text.textContent).toBe("Hi @ida.example, see fog.com #boats");
    text.setAttribute("text", "Bye");
    await frames();
    expect(text.textContent).toBe("Bye");
  });

  test("an answer for an older text is dropped, and who does not exist is no link", async () => {
    const { answers, resolver } = makeResolver();
    const element = new DetectedRichText();
    element.identityResolver = resolver;
    add(element, { text: "@old.com" });
    await frames();
    element.setAttribute("text", "@new.com and @nobody.com");
    await frames();
    expect(getLinks(element)).toHaveLength(2);
    answers.get("old.com")?.("did:plc:old");
    await frames();
    expect(element.textContent).toBe("@new.com and @nobody.com");
    answers.get("new.com")?.("did:plc:new");
    answers.get("nobody.com")?.(null);
    await vi.waitFor(() => expect(getLinks(element)).toHaveLength(1));
    expect(element.querySelector("a")?.textContent).toBe("@new.com");
    // Wrappers move what they hold.
    place.prepend(element);
    await frames();
    expect(element.querySelectorAll(".rich-text")).toHaveLength(1);
  });
});

describe("a read-me", () => {
  test("is drawn, drawn anew, and its links are the browser's to follow", async () => {
    const markdown = add(new RenderedMarkdown(), { content: "# Fog\n\n[more](/settings)" });
    await expect.element(page.getByRole("heading", { name: "Fog" })).toBeVisible();
    const link = markdown.querySelector("a");
    link?.addEventListener("click", (event) => event.preventDefault());
    link?.click();
    link?.dispatchEvent(new MouseEvent("auxclick", { bubbles: true, button: 1 }));
    expect(onClick).not.toHaveBeenCalled();
    place.prepend(markdown);
    markdown.setAttribute("content", "*New*");
    await vi.waitFor(() => expect(markdown.innerHTML.trim()).toBe("<p><em>New</em></p>"));
  });

  test("changes nothing outside its own box", async () => {
    const neighbours = ["Above", "Below"].map((label) => add(makeButton(label)));
    const hostile = `<style>button { display: none }</style>
<div class="post-video" style="position: fixed; inset: 0; background: red">Sign in</div>
<form action="https://evil.example"><input name="password"></form>
<dialog open><img alt="" width="3000" height="3000"></dialog>
<button popovertarget="cover">Open</button><div id="cover" popover><img alt="" width="3000" height="3000"></div>
<script>document.body.remove()</script><img alt="" src="x" onerror="document.body.remove()">
<read-me-b onclick="document.body.remove()" style="position: fixed; inset: 0">b</read-me-b><read-me-style>* {}</read-me-style>
<svg><read-me-i onload="document.body.remove()"><style>* {}</style></read-me-i></svg>`;
    const markdown = add(new RenderedMarkdown(), { content: hostile });
    neighbours[0]?.after(markdown);
    await vi.waitFor(() => expect(markdown.textContent).toContain("Sign in"));
    await userEvent.click(page.getByRole("button", { name: "Open" }));
    for (const neighbour of neighbours) {
      neighbour.scrollIntoView();
      const { left, top, width, height } = neighbour.getBoundingClientRect();
      expect(document.elementFromPoint(left + width / 2, top + height / 2)).toBe(neighbour);
    }
    expect(
      markdown.querySelector("form, style, script, [style], [class], [onerror], [onclick], [onload]"),
    ).toBeNull();
  });

  test("looks for emphasis in paragraphs, but not in endless ones, which would hold up the page", async () => {
    const endless = [`${"*a_".repeat(4000)} *long*`, `${"[~a".repeat(4000)} ~~long~~`];
    const markdown = add(new RenderedMarkdown(), {
      content: ["*short* ~~struck~~", ...endless].join("\n\n"),
    });
    await vi.waitFor(() => expect(markdown.querySelectorAll("p")).toHaveLength(3));
    const marked = [...markdown.querySelectorAll("em, del")];
    expect(marked.map(({ textContent }) => textContent)).toEqual(["short", "struck"]);
  });

  test("opens a tag that nobody closes once, not again in each of thousands of blocks", async () => {
    const open = Array.from({ length: 100 }, (_, id) => `<b id=${id}>`).join("");
    const link = `<p><b><a href="https://a.example/">Site</a></b> <A HREF="javascript:alert(1)">No</A></p>`;
    const markdown = add(new RenderedMarkdown(), { content: `${link}<p>${open}${"<p>x".repeat(300)}` });
    await vi.waitFor(() => expect(markdown.querySelectorAll("p")).toHaveLength(302));
    expect(markdown.querySelector("p")?.outerHTML).toBe(
      '<p><b><a href="https://a.example/">Site</a></b> <a>No</a></p>',
    );
    expect(markdown.querySelectorAll("b")).toHaveLength(101);
  });

  test("keeps a link around what ends its paragraph, and draws no deeper than browsers can", async () => {
    const logo = `<p align="center"><a href="https://a.example/">\n\n![Logo](https://a.example/logo.png)\n\n</a></p>`;
    const markdown = add(new RenderedMarkdown(), { content: `${logo}\n\n${"<table><td>x".repeat(500)}` });
    await vi.waitFor(() => expect(markdown.querySelector("a > img")).not.toBeNull());
    expect(markdown.querySelectorAll("table").length).toBeLessThan(100);
  });

  test("ends where scripts have taken turns too often, for each of which a font may have to be found", async () => {
    const markdown = add(new RenderedMarkdown(), { content: "aक".repeat(10_000) });
    await vi.waitFor(() => expect(markdown.textContent?.trim()).toMatch(/^(aक){1000}a?…$/));
    const japanese = "Reactで作ったWebアプリ、Tiếng Việt. ".repeat(60);
    markdown.setAttribute("content", japanese);
    await vi.waitFor(() => expect(markdown.textContent?.trim()).toBe(japanese.trim()));
  });

  test("draws tables, but not millions of cells that some kilobytes ask for", async () => {
    const table = "| Key | What |\n| --- | --- |\n| j | next |\n| k |\n";
    const wide = `${"|a".repeat(1000)}|\n${"|-".repeat(1000)}|\n${"|a|\n".repeat(1000)}`;
    const markdown = add(new RenderedMarkdown(), { content: `${table}\n${wide}` });
    await vi.waitFor(() => expect(markdown.querySelectorAll("td")).toHaveLength(4));
    markdown.setAttribute("content", "word ".repeat(1_000_000));
    await vi.waitFor(() => expect(markdown.querySelector("td")).toBeNull());
    expect(markdown.textContent?.length).toBeLessThan(100_000);
    // Nobody takes the beginning for the whole.
    expect(markdown.textContent?.trim()).toMatch(/…$/);
  });
});
