import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { PostView } from "../../core/wire.ts";
import { SubjectGoneError } from "../../dataLayer/posting/subjects.ts";
import { createOutage, createRefusal } from "../../dataLayer/requests/fixture.ts";
import { getSendErrorMessage } from "./post-composer/sending.ts";
import {
  button,
  dialogTitle,
  fields,
  hold,
  makePost,
  openComposer,
  texts,
  watchSends,
} from "./post-composer/testKit.ts";

const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

const type = (keys: string) => userEvent.keyboard(keys);
async function keepEditing(): Promise<void> {
  await userEvent.click(button("Keep editing"));
  // The question takes the keyboard until it has gone.
  await vi.waitFor(() => expect(document.activeElement?.closest("rich-text-input")).not.toBeNull());
}
const cards = () =>
  [...document.querySelectorAll(".link-preview .external-link-title")].map((e) => e.textContent);
/** The browser's own key press: one from a script would not use up the page's right to hold a dialog open. */
const pressEscape = async () => {
  const devTools = cdp() as unknown as { send(method: string, parameters: object): Promise<void> };
  for (const type of ["keyDown", "keyUp"]) {
    await devTools.send("Input.dispatchKeyEvent", {
      type,
      key: "Escape",
      code: "Escape",
      windowsVirtualKeyCode: 27,
    });
  }
};

let extract: (url: string) => Promise<Response>;
beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
  extract = async () => Response.json({});
  vi.spyOn(globalThis, "fetch").mockImplementation(async (input) => extract(String(input)));
});
afterEach(() => {
  vi.restoreAllMocks();
  showToast.mockClear();
  for (const element of document.querySelectorAll("post-composer, dialog")) element.remove();
});

describe("closing", () => {
  test("Escape pressed again and again never loses the text", async () => {
    openComposer();
    await type("Dear all");
    for (let press = 0; press < 6; press++) {
      await pressEscape();
      await new Promise((resolve) => setTimeout(resolve, 60));
    }
    await vi.waitFor(() => expect(document.querySelector("post-composer dialog[open]")).not.toBeNull());
    expect(texts()).toEqual(["Dear all"]);
    await vi.waitFor(async () => {
      if (!dialogTitle()) await pressEscape();
      expect(dialogTitle()).toBe("Save draft?");
    });
    await keepEditing();
    await type("!");
    await vi.waitFor(() => expect(texts()).toEqual(["Dear all!"]));
  });

  test("an empty composer goes at once, a reply asks whether to discard it", async () => {
    const empty = openComposer();
    await userEvent.click(button("Cancel"));
    await vi.waitFor(() => expect(empty.isConnected).toBe(false));
    const composer = openComposer({ replyTo: makePost("1", "How was it?"), replyRoot: makePost("1") });
    await expect.element(page.getByText("How was it?")).toBeVisible();
    await type("Fine");
    composer.dismiss();
    // At once: later it would hold the page that somebody goes on to.
    expect(dialogTitle()).toBe("Discard reply?");
    await userEvent.click(button("Discard"));
    await vi.waitFor(() => expect(composer.isConnected).toBe(false));
  });

  test.each([
    { what: "got no answer", error: createOutage(), isWarned: true },
    {
      what: "got no answer after it was cancelled",
      error: createOutage(),
      isCancelled: true,
      isWarned: true,
    },
    { what: "was refused", error: createRefusal(400), isWarned: false },
  ])("whoever gives up a post that $what is told whether it may be out", async (sending) => {
    const { error, isCancelled, isWarned } = sending;
    const composer = openComposer();
    const sends = watchSends(composer);
    await type("Gone?");
    await composer.sending.send();
    const [send] = sends;
    if (send) send.form.tries = [{ uris: ["at://me/app.bsky.feed.post/1"] } as never];
    if (isCancelled) composer.sending._cancelSend();
    send?.errorCallback(error);
    send?.settledCallback();
    await userEvent.click(button("Cancel"));
    await vi.waitFor(() => expect(dialogTitle()).toBe("Save draft?"));
    expect(document.body.textContent?.includes("It may already be on its way.")).toBe(isWarned);
  });
});

describe("the thread", () => {
  test("posts are added after the active one and removed with a question, and every text stays its own", async () => {
    openComposer();
    await type("one");
    await expect.element(button("Post")).toBeEnabled();
    await userEvent.click(button("Add another post"));
    await type("two");
    await userEvent.click(button("Add another post"));
    await type("three");
    fields()[0]?.focus();
    await userEvent.click(button("Add another post"));
    await expect.element(button("Add another post")).not.toBeInTheDocument();
    await type("one and a half");
    expect(texts()).toEqual(["one", "one and a half", "two", "three"]);
    await expect.element(button("Post All")).toBeVisible();
    await userEvent.click(button("Remove post from thread"));
    await userEvent.click(button("Delete"));
    await vi.waitFor(() => expect(texts()).toEqual(["one", "two", "three"]));
    await type("!");
    await vi.waitFor(() => expect(texts()).toEqual(["one!", "two", "three"]));
  });

  test("a post of 301 characters can't be sent, whichever is active", async () => {
    const composer = openComposer();
    const sends = watchSends(composer);
    fields()[0]?.setText("👩‍👩‍👧".repeat(300));
    await expect.element(page.getByText("0", { exact: true })).toBeVisible();
    await expect.element(button("Post")).toBeEnabled();
    fields()[0]?.insertText("x");
    await expect.element(page.getByText("-1", { exact: true })).toBeVisible();
    await expect.element(button("Post")).toBeDisabled();
    await type("{Control>}{Enter}{/Control}");
    expect(sends).toEqual([]);
  });

  test("a post that is short to count and long to store is sent once it is shorter; a draft of it is not made", async () => {
    const composer = openComposer();
    const sends = watchSends(composer);
    fields()[0]?.setText("👨‍👩‍👧‍👦".repeat(121));
    await userEvent.click(button("Post"));
    await expect.element(page.getByRole("alert")).toHaveTextContent("Your post is too long");
    expect(sends).toEqual([]);
    fields()[0]?.setText("👨‍👩‍👧‍👦".repeat(120));
    await userEvent.click(button("Post"));
    await vi.waitFor(() => expect(sends).toHaveLength(1));
    fields()[0]?.setText("👨‍👩‍👧‍👦".repeat(401));
    expect(composer.composition.isTooLongForDraft()).toBe(true);
  });

  test("a plugin's text comes only before anything else", async () => {
    const composer = openComposer();
    composer.applyComposerInit({ text: "Good morning, ", cursor: 4 });
    await type("!");
    expect(texts()).toEqual(["Good! morning, "]);
    composer.applyComposerInit({ text: "late", cursor: null });
    expect(texts()).toEqual(["Good! morning, "]);
  });
});

describe("links", () => {
  test("the first link becomes a card once a space follows; closed, it comes back only when written anew", async () => {
    extract = async (url) =>
      url.includes("/v1/extract")
        ? Response.json({ title: `About ${url.split("=")[1]}`, image: "javascript:alert(1)" })
        : Response.error();
    openComposer();
    await type("see example.com/a");
    expect(cards()).toEqual([]);
    await type(" ");
    await vi.waitFor(() => expect(cards()).toEqual(["About https%3A%2F%2Fexample.com%2Fa"]));
    expect(document.querySelector(".link-preview img")).toBeNull();
    await type("example.com/b ");
    expect(cards()).toHaveLength(1);
    await userEvent.click(button("Remove link card"));
    await type("more ");
    await vi.waitFor(() => expect(cards()).toEqual([]));
    await type("{Backspace>5/}{Backspace}");
    await type("/c ");
    await vi.waitFor(() => expect(cards()).toEqual(["About https%3A%2F%2Fexample.com%2Fb%2Fc"]));
  });

  test.each(["　", "、"])("a link is written to its end where %j follows", async (end) => {
    openComposer();
    await type("example.com/a");
    await type(end);
    await vi.waitFor(() => expect(cards()).toEqual(["https://example.com/a"]));
  });

  test("of a page that describes itself by a whole book only the beginning is posted", async () => {
    extract = async () => Response.json({ title: "A book", description: "word ".repeat(200_000) });
    const composer = openComposer();
    await type("example.com ");
    await vi.waitFor(() => expect(cards()).toEqual(["A book"]));
    expect(composer.composition.posts[0]?.external?.description).toHaveLength(1000);
  });

  test("a card that was closed while its page was asked for stays away", async () => {
    const answer = hold<Response>();
    extract = () => answer.promise;
    openComposer();
    await type("example.com ");
    await vi.waitFor(() => expect(cards()).toEqual(["https://example.com"]));
    await userEvent.click(button("Remove link card"));
    answer.release(Response.json({ title: "Late" }));
    await type("and ");
    await vi.waitFor(() => expect(cards()).toEqual([]));
  });

  test.each([
    ["its tail is taken out", "{Backspace>6/}", "https://example.com/a"],
    ["words follow without a space", "!!!です", "https://example.com/a?si=me"],
    ["it is written on", "&page=2", "https://example.com/a?si=me&page=2"],
    ["it is taken out altogether", "{Backspace>40/}Look", "https://example.com/a?si=me"],
  ])("the card of a pasted link leads where the text does when %s", async (_case, keys, address) => {
    const composer = openComposer();
    const sends = watchSends(composer);
    fields()[0]?.insertText("https://example.com/a?si=me");
    await vi.waitFor(() => expect(cards()).toHaveLength(1));
    await type(keys);
    await type("{Control>}{Enter}{/Control}");
    await vi.waitFor(() =>
      expect(sends[0]?.posts[0]?.external).toMatchObject({ url: address, title: address }),
    );
  });

  test("a post whose author allows no quotes stays a link", async () => {
    const post = { ...makePost("3k", "Quoted words"), viewer: { embeddingDisabled: true } };
    const composer = openComposer({ api: { getPost: async () => post, getPosts: async () => [post] } });
    const url = "https://bsky.app/profile/ana.example/post/3k";
    fields()[0]?.insertText(url);
    await vi.waitFor(() => expect(composer.composition.posts[0]?.rejectedLinkEmbeds).toContain(url));
    expect(composer.quotedRecord).toBeNull();
  });

  test("a link to a post becomes a quote", async () => {
    openComposer({
      api: {
        getPost: async () => makePost("3k", "Quoted words"),
        getPosts: async () => [makePost("3k", "Quoted words")],
      },
    });
    fields()[0]?.insertText("https://bsky.app/profile/ana.example/post/3k");
    await expect.element(page.getByText("Quoted words")).toBeVisible();
    await userEvent.click(button("Remove quote"));
    await expect.element(page.getByText("Quoted words")).not.toBeInTheDocument();
    await type(" ");
    await expect.element(page.getByText("Quoted words")).toBeVisible();
  });
});

describe("sending", () => {
  async function writeThread(...written: string[]) {
    const composer = openComposer();
    const sends = watchSends(composer);
    for (const [index, text] of written.entries()) {
      if (index > 0) await userEvent.click(button("Add another post"));
      await type(text);
    }
    return { composer, sends };
  }

  test("who may answer and quote is as the account has chosen for all its posts", async () => {
    const threadgateAllow = [{ $type: "app.bsky.feed.threadgate#followingRule" }];
    const postgateEmbeddingRules = [{ $type: "app.bsky.feed.postgate#disableRule" }];
    const $type = "app.bsky.actor.defs#postInteractionSettingsPref";
    const chosen = { $type, threadgateAllowRules: threadgateAllow, postgateEmbeddingRules };
    const api = { getPreferences: async () => [chosen] };
    const send = async (replyTo: PostView | null) => {
      const composer = openComposer({ api, replyTo, replyRoot: replyTo });
      const sends = watchSends(composer);
      await type("Mine");
      await composer.sending.send();
      sends[0]?.settledCallback();
      composer.remove();
      return sends[0];
    };
    expect(await send(null)).toMatchObject({ threadgateAllow, postgateEmbeddingRules });
    expect(await send(makePost("theirs"))).toMatchObject({ threadgateAllow: null, postgateEmbeddingRules });
  });

  test("a press shows that it sends while the newest rules are asked for, and can be cancelled until then", async () => {
    const $type = "app.bsky.actor.defs#postInteractionSettingsPref";
    const getPreferences = vi.fn(async (): Promise<object[]> => [{ $type, threadgateAllowRules: [] }]);
    const getLabelers = (dids: string[]) => (dids.includes("did:plc:silent") ? new Promise(() => {}) : []);
    const composer = openComposer({ api: { getPreferences, getLabelers } });
    const sends = watchSends(composer);
    await composer.dataLayer.preferencesProvider.requirePreferences();
    await type("Mine");
    const press = async () => {
      const answer = hold<object[]>();
      getPreferences.mockReturnValueOnce(answer.promise);
      await userEvent.click(button("Post"));
      await expect.element(page.getByText("Sending...")).toBeVisible();
      return answer;
    };
    const refused = await press();
    refused.fail(new TypeError("Failed to fetch"));
    await expect.element(page.getByRole("alert")).toHaveTextContent("check your internet connection");

    const late = await press();
    await userEvent.click(button("Cancel"));
    await keepEditing();
    // The next press needs no answer to the cancelled one.
    const threadgateAllow = [{ $type: "app.bsky.feed.threadgate#followerRule" }];
    const next = await press();
    late.release([]);
    // Whom another device has asked to label posts, and who never answers, has no say in it.
    const labelers = [{ did: "did:plc:silent" }];
    next.release([
      { $type, threadgateAllowRules: threadgateAllow },
      { $type: "app.bsky.actor.defs#labelersPref", labelers },
    ]);
    await vi.waitFor(() => expect(sends).toMatchObject([{ threadgateAllow }]));
  });

  test("empty posts at the end go unasked, one in between after a question", async () => {
    const { composer, sends } = await writeThread("one", "two", "three");
    const [, second, third] = fields();
    second?.setText("");
    third?.setText("");
    await composer.sending.send();
    expect(sends[0]?.posts.map(({ postText }) => postText)).toEqual(["one"]);
    sends[0]?.errorCallback(new Error("no"));
    sends[0]?.settledCallback();
    third?.setText("three");
    const sent = composer.sending.send();
    await userEvent.click(button("Skip and post"));
    await sent;
    expect(sends[1]?.posts.map(({ postText }) => postText)).toEqual(["one", "three"]);
  });

  test("a failed send keeps everything and says why", async () => {
    const { sends } = await writeThread("Hello");
    await userEvent.click(button("Post"));
    await expect.element(page.getByText("Sending...")).toBeVisible();
    await expect.element(button("Drafts")).toBeDisabled();
    sends[0]?.errorCallback(new TypeError("Failed to fetch"));
    sends[0]?.settledCallback();
    await expect.element(page.getByRole("alert")).toHaveTextContent("check your internet connection");
    await type("!");
    await userEvent.click(button("Post"));
    expect(sends[1]?.posts[0]?.postText).toBe("Hello!");
    await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
  });

  test("a cancelled send blocks the next until it has settled; what is written meanwhile outlives its success", async () => {
    const { composer, sends } = await writeThread("Hello");
    await userEvent.click(button("Post"));
    await userEvent.click(button("Cancel"));
    expect(sends[0]?.signal.aborted).toBe(true);
    await keepEditing();
    await type(", and one thing more");
    await expect.element(button("Post")).toBeDisabled();
    sends[0]?.successCallback();
    sends[0]?.settledCallback();
    await expect.element(button("Post")).toBeEnabled();
    expect(composer.dialog.open).toBe(true);
    expect(texts()).toEqual(["Hello, and one thing more"]);
  });

  test("once a cancelled send has come through, nobody is asked whether to keep a draft of it", async () => {
    const { composer, sends } = await writeThread("Hello");
    await userEvent.click(button("Post"));
    await userEvent.click(button("Cancel"));
    await vi.waitFor(() => expect(dialogTitle()).toBe("Save draft?"));
    sends[0]?.successCallback();
    sends[0]?.settledCallback();
    await vi.waitFor(() => expect(composer.isConnected).toBe(false));
    await vi.waitFor(() => expect(document.querySelector("dialog[open]")).toBeNull());
  });

  test("success closes the composer, which says that it sends until it is gone", async () => {
    const { composer, sends } = await writeThread("Hello");
    await userEvent.click(button("Post"));
    sends[0]?.successCallback();
    sends[0]?.settledCallback();
    expect(composer.composition.isSendBlocked()).toBe(true);
    await vi.waitFor(() => expect(composer.isConnected).toBe(false));
  });

  test.each([
    [createRefusal(502, { message: "Bad gateway" }), /server appears/],
    [createRefusal(400, { message: "Could not locate record: at://" }), /has been deleted/],
    [createRefusal(400, { message: "Text is too long" }), /^Text is too long$/],
    [createRefusal(400, {}), /^Failed to send/],
    [createRefusal(400, { message: "Invalid app.bsky.feed.post record: Invalid uri" }), /^Failed to send/],
    [createRefusal(413, { message: "request entity too large" }), /doesn't take pictures/],
    [createRefusal(429, { message: "Rate Limit Exceeded" }), /Try again in a few minutes/],
    [new SubjectGoneError("You can no longer reply to this post."), /^You can no longer reply/],
    [new TypeError("Load failed"), /internet connection/],
    [createOutage(new Error("Token refresh failed")), /internet connection/],
    [new Error("?"), /^Failed to send/],
  ])("%s is told in words", (error, text) => {
    expect(getSendErrorMessage(error)).toMatch(text);
  });
});
