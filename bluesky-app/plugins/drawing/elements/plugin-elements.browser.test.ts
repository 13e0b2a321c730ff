import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { createOutage, makePost, postUri } from "../../../dataLayer/requests/fixture.ts";
import { frames, makeAccount, makeDataLayer, makePluginService } from "../../../ui/testKit.ts";
import { CustomContent } from "../../contributions/customContent.ts";
import { PluginRenderer } from "../pluginRenderer.ts";
import type { PluginRenderContext } from "../renderContext.ts";
import { PluginBlobImage } from "./plugin-blob-image.ts";
import { PluginCustomContent } from "./plugin-custom-content.ts";
import { PluginPostsFeed } from "./plugin-posts-feed.ts";
import { PluginProfilesList } from "./plugin-profiles-list.ts";

const place = document.createElement("div");
beforeEach(() => document.body.append(place));
afterEach(() => place.replaceChildren());

function makeRenderContext(
  operations: Parameters<typeof makeDataLayer>[0],
  pluginService = makePluginService(),
) {
  const dataLayer = makeDataLayer(operations);
  return {
    dataLayer,
    isAuthenticated: true,
    pluginService,
    postInteractionHandler: {},
  } as unknown as PluginRenderContext;
}

function makeList<List extends PluginPostsFeed | PluginProfilesList>(
  list: List,
  renderContext: PluginRenderContext,
  attributes: Record<string, string>,
): List {
  list.renderContext = renderContext;
  for (const [name, value] of Object.entries(attributes)) list.setAttribute(name, value);
  return list;
}

const listPosts = (element: Element) =>
  [...element.querySelectorAll<HTMLElement>("[data-post-uri]")].map((item) => item.dataset.postUri);

test("a list of posts loads them once, also when it is moved meanwhile", async () => {
  let answer = (_posts: unknown) => {};
  const getPosts = vi.fn(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  const uris = ` ${postUri("a/1")},, ${postUri("b/2")} `;
  const feed = makeList(new PluginPostsFeed(), makeRenderContext({ getPosts }), { uris });
  place.append(feed);
  // A slot puts its contents in anew at every answer.
  place.replaceChildren(feed);
  await vi.waitFor(() => expect(getPosts).toHaveBeenCalledOnce());
  answer([makePost("b/2"), makePost("a/1")]);
  await vi.waitFor(() => expect(listPosts(feed)).toEqual([postUri("a/1"), postUri("b/2")]));
  feed.setAttribute("uris", postUri("b/2"));
  await vi.waitFor(() => expect(listPosts(feed)).toEqual([postUri("b/2")]));
});

test("a list of people shows who can be found, and asks nobody for an empty one", async () => {
  let answer = () => {};
  const getProfiles = vi.fn(
    () =>
      new Promise((resolve) => {
        answer = () => resolve([makeAccount("ann")]);
      }),
  );
  const context = makeRenderContext({ getProfiles });
  const list = makeList(new PluginProfilesList(), context, { "empty-message": "Nobody here" });
  place.append(list);
  expect(list.textContent).toContain("Nobody here");
  expect(getProfiles).not.toHaveBeenCalled();
  list.setAttribute("dids", "did:plc:gone, did:plc:ann");
  await vi.waitFor(() => expect(list.querySelectorAll(".profile-row-skeleton")).toHaveLength(2));
  answer();
  await vi.waitFor(() => expect(list.textContent).toContain("@ann.example"));
  expect(list.querySelectorAll(".profile-row")).toHaveLength(1);
});

test("a failed load says why, and the next connection tries again", async () => {
  const getProfiles = vi
    .fn(async () => [makeAccount("ann")])
    .mockRejectedValueOnce(new Error("No connection"));
  const list = makeList(new PluginProfilesList(), makeRenderContext({ getProfiles }), {
    dids: "did:plc:ann",
  });
  place.append(list);
  await vi.waitFor(() => expect(list.textContent).toBe("No connection"));
  place.replaceChildren(list);
  await vi.waitFor(() => expect(list.textContent).toContain("@ann.example"));
});

test("a list that met an outage keeps what it shows, says what is wrong and goes on by itself", async () => {
  const getPosts = vi
    .fn(async () => [makePost("a/1"), makePost("b/2")])
    .mockResolvedValueOnce([makePost("a/1")])
    .mockRejectedValueOnce(createOutage());
  const feed = makeList(new PluginPostsFeed(), makeRenderContext({ getPosts }), { uris: postUri("a/1") });
  place.append(feed);
  await vi.waitFor(() => expect(listPosts(feed)).toEqual([postUri("a/1")]));
  feed.setAttribute("uris", `${postUri("a/1")},${postUri("b/2")}`);
  await vi.waitFor(() =>
    expect(feed.querySelector("[role=alert]")?.textContent).toBe("The server can't be reached right now."),
  );
  expect(listPosts(feed)).toEqual([postUri("a/1")]);
  window.dispatchEvent(new Event("online"));
  await vi.waitFor(() => expect(listPosts(feed)).toEqual([postUri("a/1"), postUri("b/2")]));
  expect(feed.querySelector("[role=alert]")).toBeNull();
});

test("two posts whose plugin shows the linked one inside come to an end", async () => {
  const getPosts = vi.fn(async (uris: string[]) =>
    uris.map((uri) => makePost(uri.includes(":a/") ? "a/1" : "b/2")),
  );
  let drawn = 0;
  const context: PluginRenderContext = makeRenderContext(
    { getPosts },
    makePluginService({
      transformRichTextTokens: async (tokens) => [
        ...tokens,
        { type: "block", pluginId: "p", node: JSON.stringify(tokens) as never },
      ],
      renderRichTextNodeToken: ({ node }) => {
        drawn++;
        const uris = postUri(String(node).includes("a/1") ? "b/2" : "a/1");
        return makeList(new PluginPostsFeed(), context, { uris });
      },
    }),
  );
  place.append(makeList(new PluginPostsFeed(), context, { uris: postUri("a/1") }));
  await vi.waitFor(() => expect(place.querySelectorAll("plugin-posts-feed")).toHaveLength(3));
  await frames(10);
  expect(place.querySelectorAll("plugin-posts-feed")).toHaveLength(3);
  expect(place.querySelectorAll("plugin-posts-feed")[2]?.childNodes).toHaveLength(0);
  expect(drawn).toBeLessThan(10);
});

test.each([
  [{}, true],
  [{ "cdn-prefix": "feed_thumbnail/../x" }, false],
  [{ "cdn-prefix": "" }, false],
  [{ did: "did:plc:ann/../x" }, false],
  [{ cid: "bafy" }, false],
])("an image with %j is asked for: %s", (changes, isAsked) => {
  const image = new PluginBlobImage();
  const attributes = {
    did: "did:plc:ann",
    cid: `b${"a".repeat(20)}`,
    "cdn-prefix": "avatar",
    alt: "A gull",
    ...changes,
  };
  for (const [name, value] of Object.entries(attributes)) image.setAttribute(name, value);
  place.append(image);
  if (isAsked) {
    expect(image.querySelector("img")).toMatchObject({
      alt: "A gull",
      src: expect.stringMatching(`/img/avatar/plain/did:plc:ann/${attributes.cid}@jpeg$`),
    });
  } else {
    expect(image.querySelector("img")).toBeNull();
    expect(image.textContent).toBe("A gull");
  }
});

test("an image that failed is tried again only as another image", async () => {
  const image = new PluginBlobImage();
  const cid = `b${"a".repeat(20)}`;
  for (const [name, value] of Object.entries({ did: "did:plc:ann", cid, "cdn-prefix": "avatar" }))
    image.setAttribute(name, value);
  place.append(image);
  image.querySelector("img")?.dispatchEvent(new Event("error"));
  image.setAttribute("alt", "A gull");
  await vi.waitFor(() => expect(image.innerHTML).toContain("A gull</span>"));
  expect(image.querySelector("img")).toBeNull();
  // No server answers here, so the next picture does not stay either.
  const asked = new Promise<string>((resolve) => {
    new MutationObserver(() => resolve(image.querySelector("img")?.src ?? "")).observe(image, {
      childList: true,
    });
  });
  image.setAttribute("cid", `${cid}b`);
  expect(await asked).toContain(`${cid}b`);
});

function showContent(answers: (() => unknown)[]) {
  const customContent = new CustomContent({
    pluginId: "p",
    call: async () => answers.shift()?.(),
  } as unknown as ConstructorParameters<typeof CustomContent>[0]);
  const element = new PluginCustomContent();
  const renderer = new PluginRenderer({ handleNodeEvent: () => {} }, "p");
  element.pluginService = { getRenderer: () => renderer };
  element.customContent = customContent;
  place.append(element);
  return { customContent, element };
}
const field = (label: string) => ({
  tag: "div",
  children: [
    { tag: "p", text: label },
    { tag: "input", attrs: { value: "" } },
  ],
});

test("a refresh keeps what is typed, a reset does not, and errors go when the next answer comes", async () => {
  const fail = () => {
    throw new Error("Out of order");
  };
  const { customContent, element } = showContent([
    () => field("1"),
    () => field("2"),
    fail,
    () => field("3"),
    () => field("4"),
    () => field("5"),
    () => null,
  ]);
  expect(element.querySelector('[role="status"]')).not.toBeNull();
  const expectText = (text: string) => vi.waitFor(() => expect(element.textContent).toBe(text));
  await expectText("1");
  const box = page.getByRole("textbox");
  await userEvent.fill(box, "typed");
  customContent.refresh();
  await expectText("2");
  expect(document.activeElement).toBe(box.element());
  customContent.refresh();
  await expectText("Out of order");
  customContent.refresh();
  await expectText("3");
  await expect.element(box).toHaveValue("typed");
  customContent.refresh({ reset: true });
  await expectText("4");
  await expect.element(box).toHaveValue("");
  await userEvent.fill(box, "typed again");
  place.replaceChildren(element);
  await expectText("5");
  await expect.element(box).toHaveValue("typed again");
  customContent.refresh();
  await expectText("");
  expect(element.querySelector("[role]")).toBeNull();
});

test("another page of the plugin begins anew, and a late answer of the old one is dropped", async () => {
  let answerLate = (_tree: unknown) => {};
  const late = new Promise((resolve) => {
    answerLate = resolve;
  });
  const { element } = showContent([() => late]);
  const { customContent: other, element: spare } = showContent([() => field("other")]);
  spare.remove();
  element.customContent = other;
  answerLate(field("late"));
  await vi.waitFor(() => expect(element.textContent).toMatch(/other|^$/));
  await frames();
  expect(element.textContent).not.toContain("late");
});

test("a page whose plugin doesn't answer says so, and still shows what comes late", async () => {
  vi.useFakeTimers();
  try {
    let answerLate = (_tree: unknown) => {};
    const late = new Promise((resolve) => {
      answerLate = resolve;
    });
    const { element } = showContent([() => late]);
    await vi.advanceTimersByTimeAsync(9000);
    expect(element.querySelector('[role="status"]')).not.toBeNull();
    await vi.advanceTimersByTimeAsync(2000);
    expect(element.querySelector(".error-message")?.textContent).toBe("The plugin isn't answering.");
    answerLate(field("late"));
    await vi.advanceTimersByTimeAsync(100);
    expect(element.textContent).toBe("late");
  } finally {
    vi.useRealTimers();
  }
});
