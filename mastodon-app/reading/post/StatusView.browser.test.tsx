import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { initClient } from "../../core/api/clients.ts";
import { stubServer, type TestRequest } from "../../core/api/testServer.ts";
import { EditHistoryContext } from "../../core/kit/editHistory.ts";
import { clearPage, createPicture, draw, find } from "../../core/kit/testPage.tsx";
import { provideComposer } from "../../core/shell/LazyCompose.tsx";
import { barPerson, unbarPerson } from "../../core/state/barredPeople.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { getStatus, saveStatus } from "../../core/state/statuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { noteFirstPosts } from "../../core/util/firstPosts.ts";
import { settings } from "../../settings.ts";
import { PostKeys } from "./lateParts.tsx";
import { StatusView, type StatusViewProps } from "./StatusView.tsx";
import "../../styles/cloak.css";

const OWN = "one.example";
const OTHER = "two.example";
const ANN = { id: "a", acct: "ann", username: "ann", displayName: "Ann", url: "https://one.example/@ann" };

const createPost = (id: string, more: object = {}) =>
  ({
    id,
    content: `<p>Words of ${id}</p>`,
    account: ANN,
    visibility: "public",
    createdAt: "2026-01-01T00:00:00Z",
    url: `https://one.example/@ann/${id}`,
    mediaAttachments: [],
    mentions: [],
    language: "en",
    ...more,
  }) as unknown as StoredStatus;

/** As a server writes what `createPost` gives */
const toAnswer = ({ createdAt, mediaAttachments, ...post }: StoredStatus) => ({
  ...post,
  created_at: createdAt,
  media_attachments: mediaAttachments,
});

const save = (post: StoredStatus, instance = OWN) =>
  saveStatus(post, instance, { sync: true, skipThreading: true, skipUnfurling: true });

let requests: TestRequest[];
let answer: (request: TestRequest) => object | undefined;

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("me", OWN), createAccount("me", OTHER)]);
  initClient({ instance: OWN, accessToken: `token-me-${OWN}` });
  answer = () => undefined;
  requests = stubServer((request) => answer(request));
});
afterEach(() => {
  clearPage();
  document.body.classList.remove("cloak");
  vi.unstubAllGlobals();
  for (const entries of [states.statuses, states.statusQuotes, states.accounts, states.actedPosts]) {
    for (const key of Object.keys(entries)) delete entries[key];
  }
});

const show = (props: StatusViewProps) => draw(<StatusView instance={OWN} {...props} />);
/** What a large post offers comes a moment after its words. */
async function press(selector: string): Promise<void> {
  await expect.poll(() => document.querySelector(selector)).not.toBeNull();
  await act(async () => find(selector).click());
}
async function choose(name: RegExp): Promise<void> {
  const items = [...document.querySelectorAll<HTMLElement>("[role=menuitem]")];
  await act(async () => items.find(({ textContent }) => name.test(textContent?.trim() ?? ""))?.click());
}
const getPaths = () => requests.map(({ method, url }) => `${method} ${url.pathname}`);

it("a post that was only drawn is liked and, drawn anew, unliked again, and shows it", async () => {
  const post = createPost("1");
  answer = ({ url }) => ({ ...toAnswer(post), favourited: url.pathname.endsWith("/favourite") });
  show({ status: post, showActionsBar: true });
  await press(".favourite-button");
  await expect.poll(() => find(".favourite-button").getAttribute("aria-pressed")).toBe("true");
  clearPage();
  show({ status: post, showActionsBar: true });
  await press(".favourite-button");
  await expect
    .poll(getPaths)
    .toEqual(["POST /api/v1/statuses/1/favourite", "POST /api/v1/statuses/1/unfavourite"]);
  await expect.poll(() => find(".favourite-button").getAttribute("aria-pressed")).toBe("false");
});

it("says nothing of a date that nobody can read", async () => {
  show({ status: createPost("1", { createdAt: "0000-99-99" }), size: "l" });
  await expect.poll(() => document.querySelector(".extra-meta")).not.toBeNull();
  expect(document.body.textContent).not.toContain("0000");
});

it("a post of a server that names its emoji wrongly keeps its words, and so do those around it", () => {
  const emojis = [{ shortcode: 5, url: "https://one.example/5.png" }];
  draw(
    <>
      <StatusView status={createPost("1", { content: "<p>Tea :5:</p>", emojis })} instance={OWN} />
      <StatusView status={createPost("2")} instance={OWN} />
    </>,
  );
  expect(document.body.textContent).toContain("Tea :5:");
  expect(document.body.textContent).toContain("Words of 2");
});

it("nobody waits for a post with thousands of emoji in its warning", () => {
  const emojis = [{ shortcode: "a", url: createPicture(4) }];
  const post = createPost("1", { emojis, spoilerText: ":a: ".repeat(5000) });
  draw(<StatusView status={post} instance={OWN} />);
  expect(document.querySelectorAll(".spoiler-content img")).toHaveLength(0);
  expect(find(".spoiler-content").textContent).toContain(":a: :a:");
});

it("a tap presses no button that appears under the finger", async () => {
  const devTools = cdp() as { send(method: string, parameters?: object): Promise<unknown> };
  // Nowhere near the post: what lies under the mouse shows its buttons already.
  await devTools.send("Input.dispatchMouseEvent", { type: "mouseMoved", x: 1200, y: 750 });
  const pretendTouch = (enabled: boolean) => devTools.send("Emulation.setTouchEmulationEnabled", { enabled });
  await pretendTouch(true);
  // On a busy machine the browser takes longer over a tap than any finger does.
  const setPace = (playbackRate: number) => devTools.send("Animation.setPlaybackRate", { playbackRate });
  await devTools.send("Animation.enable");
  onTestFinished(async () => {
    await Promise.all([pretendTouch(false), setPace(1)]);
    await devTools.send("Animation.disable");
  });
  await expect.poll(() => matchMedia("(hover: none)").matches).toBe(true);
  show({ status: createPost("1"), size: "s", showActionsBar: true });
  await expect.poll(() => document.querySelector(".favourite-button")).not.toBeNull();
  const { x, y, width, height } = find(".favourite-button").getBoundingClientRect();
  const frame = window.frameElement?.getBoundingClientRect() ?? { x: 0, y: 0 };
  async function tap(left: number, top: number) {
    const touchPoints = [{ x: frame.x + left, y: frame.y + top }];
    const clicked = new Promise<Event>((resolve) =>
      addEventListener("click", resolve, { once: true, capture: true }),
    );
    await devTools.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints });
    await devTools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
    return (await clicked).target as Element;
  }
  const getPointerEvents = () => getComputedStyle(find(".actions-bar")).pointerEvents;
  await setPace(0.001);
  expect((await tap(x + width / 2, y + height / 4)).closest("button")).toBeNull();
  expect(getPointerEvents()).toBe("none");
  await setPace(1);
  await expect.poll(getPointerEvents).toBe("auto");
  await tap(x, y + 300);
  // Nor one that has just disappeared
  expect(getPointerEvents()).toBe("none");
});

it("a post that was drawn before an edit shows the new words, also after a like", async () => {
  const post = createPost("1");
  const edited = createPost("1", { content: "<p>Corrected</p>", editedAt: "2026-01-02T00:00:00Z" });
  const liked = { edited_at: "2026-01-02T00:00:00Z", favourited: true, favourites_count: 7 };
  answer = () => ({ ...toAnswer(edited), ...liked });
  show({ status: post, showActionsBar: true });
  act(() => save(edited));
  await expect.poll(() => find(".content").textContent).toBe("Corrected");
  await press(".favourite-button");
  await expect.poll(() => getStatus("1", OWN)?.favouritesCount).toBe(7);
  expect(find(".content").textContent).toBe("Corrected");
});

it("no address from a server becomes a script", async () => {
  const evil = "javascript:alert(1)";
  const file = { id: "m", type: "image", url: evil, previewUrl: null, remoteUrl: evil, meta: {} };
  const post = createPost("1", { url: evil, account: { ...ANN, url: evil }, mediaAttachments: [file] });
  show({ status: post, size: "l" });
  await press(".actions > :last-child");
  const links = [...document.querySelectorAll("a")].map((link) => link.href);
  expect(links.filter((address) => /^javascript/i.test(address))).toEqual([]);
});

it("the menu says what its numbers count, and leaves the focus at the post", async () => {
  const counts = { repliesCount: 3, reblogsCount: 12, favouritesCount: 45, favourited: true };
  const post = createPost("1", counts);
  draw(
    <a href="#/s/1" class="timeline-item">
      <StatusView status={post} instance={OWN} />
    </a>,
  );
  const menu = page.getByRole("menu");
  const unlike = menu.getByRole("menuitem", { name: "Unlike 45" });
  for (const close of [() => userEvent.keyboard("{Escape}"), () => userEvent.click(unlike)]) {
    await userEvent.click(page.getByText("Words of 1"), { button: "right" });
    await expect.element(menu).toHaveFocus();
    await expect.element(unlike).toBeVisible();
    await expect.element(menu.getByRole("menuitem", { name: /^Boost.* 12$/ })).toBeVisible();
    await close();
    await expect.poll(() => menu.query()).toBeNull();
    expect(document.activeElement).toBe(find(".timeline-item"));
  }
});

it("a menu at the pointer leaves what stands above and before it in view", async () => {
  show({ status: createPost("1") });
  const [x, y] = [60, 20];
  const options = { bubbles: true, cancelable: true, clientX: x, clientY: y };
  act(() => void find(".content").dispatchEvent(new MouseEvent("contextmenu", options)));
  await expect.element(page.getByRole("menu")).toBeVisible();
  const getCorner = () => {
    const { left, top } = find("[role=menu]").getBoundingClientRect();
    return [left, top];
  };
  await expect.poll(getCorner).toEqual([x, y]);
});

it.each(["ltr", "rtl"])(
  "a menu under the time lies over its post, also in a page that is %s",
  async (dir) => {
    document.documentElement.dir = dir;
    onTestFinished(() => document.documentElement.removeAttribute("dir"));
    const column = { width: "600px", marginInline: "auto", paddingInline: "16px" };
    draw(
      <div id="column" style={column}>
        <StatusView status={createPost("1")} instance={OWN} />
      </div>,
    );
    await press("time");
    await expect.element(page.getByRole("menu")).toBeVisible();
    const [menu, around] = ["[role=menu]", "#column"].map((one) => find(one).getBoundingClientRect());
    expect(menu?.left).toBeGreaterThanOrEqual(around?.left ?? Number.NaN);
    expect(menu?.right).toBeLessThanOrEqual(around?.right ?? Number.NaN);
  },
);

it.each([
  ["timelines", false],
  ["threads", true],
])(
  'in %s the menu offers "Translate" for foreign posts only when translation is off',
  async (_place, enableTranslate) => {
    states.settings.contentTranslation = false;
    settings.MIRELO_PARLON_INSTANCES = "translator.example";
    onTestFinished(() => {
      states.settings.contentTranslation = true;
      settings.MIRELO_PARLON_INSTANCES = undefined;
    });
    // What knows languages comes after them.
    noteFirstPosts();
    const translate = page.getByRole("menuitem", { name: "Translate" });
    async function openMenu(language: string) {
      show({ status: createPost(language, { language }), enableTranslate });
      await press("time");
      await expect.element(page.getByRole("menuitem", { name: /^View post/ })).toBeVisible();
    }
    await openMenu("de");
    await expect.element(translate).toBeVisible();
    clearPage();
    await openMenu("en");
    expect(translate.query()).toBeNull();
  },
);

it.each([
  ["Low tide?", true],
  ["落ち着いた︖", true],
  ["Low tide!", false],
])('below "%s" stands how many have answered: %s', (content, isQuestion) => {
  show({ status: createPost("1", { content, repliesCount: 2 }) });
  expect(Boolean(document.querySelector(".content-comment-hint"))).toBe(isQuestion);
});

it.each([
  [4, "none"],
  [6, '"+2"'],
])("of %i pictures the last that is shown says how many are left: %s", (count, text) => {
  const createFile = (_: unknown, index: number) => ({
    id: `${index}`,
    type: "image",
    url: createPicture(4),
  });
  show({ status: createPost("1", { mediaAttachments: Array.from({ length: count }, createFile) }) });
  const items = [...document.querySelectorAll(".media-item")].map(
    (item) => getComputedStyle(item, "::after").content,
  );
  expect(items).toEqual(["none", "none", "none", text]);
});

it("only where a press enlarges an emoji does the mouse say so", async () => {
  const emojis = [{ shortcode: "cat", url: createPicture(100) }];
  show({ status: createPost("1", { spoilerText: "A :cat:", content: "<p>My :cat:</p>", emojis }) });
  const listCursors = () =>
    [...document.querySelectorAll(".shortcode-emoji")].map((emoji) => getComputedStyle(emoji).cursor);
  await expect.poll(listCursors).toEqual(["auto", "zoom-in"]);
});

it("the boost menu of an opened post says how many have boosted it", async () => {
  show({ status: createPost("1", { reblogsCount: 12 }), size: "l" });
  await press(".reblog-button");
  await expect.element(page.getByRole("menuitem", { name: "Boost 12" })).toBeVisible();
  clearPage();
  show({ status: createPost("2", { quotesCount: 3 }), size: "l" });
  await expect.poll(() => find(".reblog-button .icon").dataset.icon).toBe("quote");
});

it("only what all may read goes to a translator unasked", async () => {
  settings.MIRELO_PARLON_INSTANCES = "translator.example";
  states.settings.contentTranslation = true;
  states.settings.contentTranslationAutoInline = true;
  onTestFinished(() => {
    settings.MIRELO_PARLON_INSTANCES = undefined;
    states.settings.contentTranslationAutoInline = false;
  });
  noteFirstPosts();
  // Without a translation it asks again for seconds, while later tests count their requests.
  answer = () => ({ translated_text: "The key is under the pot", detected_language: "de" });
  // One after the other, in this order
  draw(
    ["direct", "private", "public"].map((visibility) => {
      const content = `<p>Der Schlüssel liegt unter dem Topf (${visibility})</p>`;
      const status = createPost(visibility, { content, visibility, language: "de" });
      return <StatusView key={visibility} status={status} instance={OWN} />;
    }),
  );
  await expect.poll(() => document.body.textContent).toContain("The key is under the pot");
  expect(requests.map(({ url }) => url.searchParams.get("text"))).toEqual([
    "Der Schlüssel liegt unter dem Topf (public)",
  ]);
});

it("whom a post of another server answers is nobody of the user's own server with the same id", () => {
  states.accounts[`${OWN}/9`] = { ...ANN, id: "9", username: "stranger" } as never;
  show({ status: createPost("1", { inReplyToId: "0", inReplyToAccountId: "9" }), instance: OTHER });
  expect(document.body.textContent).not.toContain("stranger");
});

it("two posts that quote each other end somewhere, one of them never stored", () => {
  const second: Record<string, unknown> = { ...createPost("2") };
  const first = createPost("1", { quote: { state: "accepted", quotedStatus: second } });
  second.quote = { state: "accepted", quotedStatus: first };
  states.statusQuotes[`${OWN}/2`] = [
    { id: "1", instance: OWN, native: true, url: "/s/1", account: first.account },
  ];
  states.statuses[`${OWN}/1`] = first;
  show({ status: first });
  expect(document.querySelectorAll(".status-card").length).toBeLessThan(6);
});

it("a quoted post goes when its author is muted, and is back once that is taken back", async () => {
  const bob = { ...ANN, id: "b", acct: "bob", url: "https://one.example/@bob" };
  const quotedStatus = createPost("2", { account: bob });
  show({ status: createPost("1", { quote: { state: "accepted", quotedStatus } }) });
  const isQuoteShown = () => document.body.textContent?.includes("Words of 2");
  expect(isQuoteShown()).toBe(true);
  await act(async () => barPerson(bob, "muted_account"));
  expect(isQuoteShown()).toBe(false);
  await act(async () => unbarPerson(bob));
  expect(isQuoteShown()).toBe(true);
});

it.each([true, false])(
  "what a reply above the window answers takes room only when it came with the reply: %s",
  async (isEarly) => {
    const parent = isEarly ? "early" : "late";
    const post = createPost(`${parent} reply`, { inReplyToId: parent, inReplyToAccountId: "a" });
    if (isEarly) save(createPost(parent));
    states.statusReply[`${OWN}/${post.id}`] = { id: parent, instance: OWN };
    draw(
      <div style={{ padding: "200px 0 3000px" }}>
        <StatusView status={post} instance={OWN} showReplyParent />
      </div>,
    );
    scrollTo(0, 1000);
    await act(async () => save(createPost(parent)));
    const getHeight = () => find(".compact-reply").getBoundingClientRect().height;
    if (isEarly) expect(getHeight()).toBeGreaterThan(10);
    else await expect.poll(getHeight).toBe(0);
    scrollTo(0, 0);
    await expect.poll(getHeight).toBeGreaterThan(10);
  },
);

it("cloaked, no word that somebody wrote can be read", async () => {
  document.body.classList.add("cloak");
  const [card, poll] = [
    { url: "https://far.example", type: "link", title: "Secret", description: "Secret" },
    { id: "p", options: [{ title: "Secret", votesCount: 1 }], votesCount: 1 },
  ];
  save(createPost("parent", { content: "Secret" }));
  states.statusReply[`${OWN}/1`] = { id: "parent", instance: OWN };
  draw([
    <StatusView
      key="1"
      status={createPost("1", { card, inReplyToId: "parent", inReplyToAccountId: "a" })}
      instance={OWN}
      showReplyParent
    />,
    <StatusView key="2" status={createPost("2", { poll, spoilerText: "Secret" })} instance={OWN} />,
  ]);
  const findWords = () =>
    [...document.querySelectorAll("body *")].filter((element) =>
      [...element.childNodes].some((node) => node instanceof Text && node.data.includes("Secret")),
    );
  await expect.poll(() => findWords().length).toBe(5);
  const isReadable = (element: Element) =>
    getComputedStyle(element).getPropertyValue("-webkit-text-fill-color") !== "rgba(0, 0, 0, 0)";
  expect(
    findWords()
      .filter(isReadable)
      .map(({ className }) => className),
  ).toEqual([]);
});

it("all that a warning covers is out of reach until it is opened, quotes and polls too", async () => {
  const quoted = createPost("2");
  const poll = { id: "p", options: [{ title: "Yes", votesCount: 1 }], votesCount: 1 };
  const file = { id: "m", type: "image", url: "data:image/png;base64,", meta: {} };
  save(
    createPost("1", {
      spoilerText: "Loud",
      poll,
      mediaAttachments: [file],
      quote: { state: "accepted", quotedStatus: quoted },
    }),
  );
  show({ statusID: "1" });
  const reachable = () =>
    [...document.querySelectorAll(".content-container :is(a, input, button)")].filter(
      (element) => !element.closest("[inert]"),
    );
  expect(reachable().map(({ textContent }) => textContent?.trim())).toEqual(["Show content"]);
  await press(".spoiler-button");
  expect(reachable().length).toBeGreaterThan(3);
});

it("a post of another server offers nothing that would meet a stranger's post on the own one", async () => {
  save(createPost("1", { account: { ...ANN, id: "me" } }), OTHER);
  show({ statusID: "1", instance: OTHER, size: "l" });
  await press(".actions > :last-child");
  const items = [...document.querySelectorAll("[role=menuitem]")].map(({ textContent }) => textContent);
  expect(items.length).toBeGreaterThan(2);
  expect(items.filter((text) => /Report|Delete|Edit|Pin|Mute/.test(text ?? ""))).toEqual([]);
});

it("whom a post of another server shows beside a link, or in a collection, are people of that server", async () => {
  const cat = { ...ANN, id: "7", acct: "cat", url: "https://two.example/@cat" };
  const card = {
    type: "link",
    url: "https://b.example/",
    title: "A page",
    image: "data:,",
    authors: [{ account: cat }],
  };
  show({ status: createPost("1", { card }), instance: OTHER });
  await press(".byline .name-text");
  expect(states.showAccount).toMatchObject({ account: { id: "7" }, instance: OTHER });
  const collection = { id: "5", name: "Tides", accountId: "a", items: [{ accountId: "7" }] };
  show({ status: createPost("2", { taggedCollections: [collection] }), instance: OTHER });
  await expect
    .poll(() => requests.map(({ url }) => `${url.host}${url.pathname}`))
    .toEqual(["two.example/api/v1/accounts"]);
  await press(".collection-card");
  expect(location.hash).toBe("#/two.example/c/5");
});

it.each([
  ["as it comes", false, {}],
  ["without its picture, until one presses, where the post is marked as sensitive", true, {}],
  ["without its player there, too", true, { type: "video", image: null, providerName: "YouTube" }],
])("a link's card is shown %s", async (id, sensitive, card) => {
  const page = {
    type: "link",
    url: "https://b.example/watch?v=abcdefghijk",
    title: "A page",
    image: "data:,",
  };
  show({ status: createPost(id, { sensitive, card: { ...page, ...card } }) });
  expect(find(".card").textContent).toContain("A page");
  expect(document.querySelectorAll(".card img, .card.video")).toHaveLength(sensitive ? 0 : 1);
  expect(document.querySelectorAll(".spoiler-media-button")).toHaveLength(sensitive ? 1 : 0);
  if (sensitive) await press(".spoiler-media-button");
  expect(document.querySelectorAll(".card img, .card.video")).toHaveLength(1);
});

it("a long post is cut only where a press leads to the rest", async () => {
  const status = createPost("1", { content: "<p>Line</p>".repeat(3000) });
  const link = `<a href="https://a.example/${"x".repeat(1000)}">1</a> `;
  draw(
    <>
      <StatusView status={status} instance={OWN} size="s" />
      <a href="#/one.example/s/1">
        <StatusView status={status} instance={OWN} size="s" />
        <StatusView status={createPost("2", { content: link.repeat(40) })} instance={OWN} size="s" />
      </a>
    </>,
  );
  await expect
    .poll(() =>
      [...document.querySelectorAll(".content")].map(({ classList }) => classList.contains("truncated")),
    )
    .toEqual([false, true, true]);
  // What nobody sees of it isn't drawn, either.
  const counts = [...document.querySelectorAll(".inner-content")].map((text) => text.childElementCount);
  expect(counts).toEqual([3000, 2728, 28]);
});

it("of letters that have no font only so many are drawn as are seen where a press leads to the rest", () => {
  const posts = [1000, 5000].map((count) =>
    createPost(String(count), { content: `<p>${"\u0915a".repeat(count)}</p>` }),
  );
  draw(
    <a href="#/one.example/s/1">
      {posts.map((post) => (
        <StatusView key={post.id} status={post} instance={OWN} size="s" />
      ))}
    </a>,
  );
  const lengths = [...document.querySelectorAll(".inner-content")].map((text) => text.textContent?.length);
  expect(lengths).toEqual([2000, 2000]);
});

it("a press on a key acts once, however long it is held, on a boost as on a quote", async () => {
  const quoted = createPost("3");
  const boosted = createPost("2", { quote: { state: "accepted", quotedStatus: quoted } });
  save(createPost("1", { reblog: boosted }));
  await PostKeys.preload();
  draw(
    <div class="timeline-item">
      <StatusView statusID="1" instance={OWN} />
    </div>,
  );
  answer = () => ({ ...toAnswer(boosted), favourited: true });
  const pressKey = (key: string, repeat = false) =>
    act(async () => {
      find(".timeline-item").dispatchEvent(new KeyboardEvent("keydown", { key, repeat, bubbles: true }));
    });
  await pressKey("l");
  await expect.poll(getPaths).toEqual(["POST /api/v1/statuses/2/favourite"]);
  await pressKey("l", true);
  await pressKey("d");
  await expect
    .poll(getPaths)
    .toEqual(["POST /api/v1/statuses/2/favourite", "POST /api/v1/statuses/2/bookmark"]);
});

it("a post whose deletion was answered by nobody is looked for, and is gone", async () => {
  save(createPost("1", { account: { ...ANN, id: "me" } }));
  show({ statusID: "1", size: "l" });
  answer = ({ method }) => {
    if (method === "DELETE") throw new TypeError("Failed to fetch");
    return undefined;
  };
  await press(".actions > :last-child");
  await choose(/Delete…/);
  await choose(/Delete this post/);
  await expect.poll(() => getStatus("1", OWN)?._deleted).toBe(true);
  expect(document.body.textContent).toContain("Post deleted");
});

it("the card of a post that was never stored stays, also for a link to another post", () => {
  const card = { url: "https://far.example/@bea/42", title: "Bea", type: "link", html: "" };
  states.unfurledLinks[card.url] = { id: "9", instance: OWN, url: "/one.example/s/9" } as never;
  show({ status: createPost("1", { card }) });
  expect(find<HTMLAnchorElement>("a.card").getAttribute("href")).toBe("#/one.example/s/9");
});

it("whoever looks at an earlier version of a post edits the newest one", async () => {
  provideComposer(async () => () => null);
  const post = createPost("1", {
    account: { ...ANN, id: "me" },
    editedAt: "2026-01-02T00:00:00Z",
    sensitive: true,
  });
  save(post);
  const first = { ...post, content: "<p>First words</p>", sensitive: false, emojis: [] };
  const history = { statusID: "1", editHistoryMode: true, editHistoryRef: { current: [first] } };
  draw(
    <EditHistoryContext.Provider value={history}>
      <StatusView statusID="1" instance={OWN} size="l" />
    </EditHistoryContext.Provider>,
  );
  expect(document.body.textContent).toContain("First words");
  await press(".actions > :last-child");
  await choose(/^Edit$/);
  expect(states.showCompose).toMatchObject({ editStatus: { content: post.content, sensitive: true } });
  states.showCompose = false;
});

it("in a list the buttons of a poll don't open the post", async () => {
  const poll = { id: "p", options: [{ title: "Yes", votesCount: 1 }], votesCount: 1, expiresAt: null };
  save(createPost("1", { poll }));
  draw(
    <a href="#/s/1">
      <StatusView statusID="1" instance={OWN} />
    </a>,
  );
  await press(".poll input");
  expect(find<HTMLInputElement>(".poll input").checked).toBe(true);
  for (const name of ["Show results", "Hide results", "Refresh"]) await press(`.poll [title="${name}"]`);
  expect(location.hash).not.toContain("/s/1");
});

const createPoll = (titles: string[], more: object = {}) => ({
  id: "p",
  options: titles.map((title) => ({ title, votes_count: 0 })),
  votes_count: 0,
  expires_at: "2099-01-01T00:00:00Z",
  expired: false,
  multiple: false,
  voted: false,
  ...more,
});

it("a vote stays against older answers, and ends with the choices that it was for", async () => {
  const write = (poll: object) =>
    save({ ...createPost("1"), poll: toCamel(poll) } as unknown as StoredStatus);
  const toCamel = (poll: object) => ({ ...poll, expiresAt: "2099-01-01T00:00:00Z" });
  write(createPoll(["Tea", "Milk"]));
  answer = () => createPoll(["Tea", "Milk"], { voted: true, own_votes: [0] });
  show({ statusID: "1", size: "l" });
  await press(".poll input");
  await press(".poll button[type=submit]");
  await expect.poll(() => document.querySelector(".poll-result")).not.toBeNull();
  await act(async () => write(createPoll(["Tea", "Milk"])));
  expect(document.querySelector(".poll-result")).not.toBeNull();
  await act(async () => write(createPoll(["Tea", "Coffee"])));
  expect(document.querySelector(".poll-result")).toBeNull();
  expect(document.body.textContent).toContain("Coffee");
});

it("a vote goes to no other choice than the one that was read", async () => {
  const poll = { ...createPoll(["Tea", "Milk"]), expiresAt: "2099-01-01T00:00:00Z" };
  save(createPost("7", { poll }));
  answer = () => createPoll(["Milk", "Tea"]);
  show({ statusID: "7", size: "l" });
  await press(".poll input");
  await press(".poll button[type=submit]");
  await expect.poll(() => find(".poll-options").textContent).toBe("MilkTea");
  await expect.element(page.getByText("The choices of this poll have changed.")).toBeVisible();
  expect(document.querySelector(".poll input:checked")).toBeNull();
  expect(requests.filter(({ method }) => method === "POST")).toEqual([]);
});

it("a vote doesn't wait long for a server that asks another one about the poll first", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  save(createPost("8", { poll: { ...createPoll(["Tea", "Milk"]), expiresAt: "2099-01-01T00:00:00Z" } }));
  stubServer(({ method }) =>
    method === "GET" ? new Promise(() => {}) : createPoll(["Tea", "Milk"], { voted: true, own_votes: [0] }),
  );
  show({ statusID: "8", size: "l" });
  await press(".poll input");
  await press(".poll button[type=submit]");
  await vi.advanceTimersByTimeAsync(10_000);
  // Time goes on: what a slow browser does late may need some of it.
  await vi.waitFor(() => expect(document.querySelector(".poll-result")).not.toBeNull());
});

it("an old version without a poll doesn't show the one that the post has now", () => {
  const poll = { id: "p", options: [{ title: "Later choice" }], expiresAt: null };
  save(createPost("1", { poll, editedAt: "2026-01-02T00:00:00Z" }));
  const first = { content: "<p>First words</p>", mediaAttachments: [], emojis: [], account: ANN };
  const history = { statusID: "1", editHistoryMode: true, editHistoryRef: { current: [first] } };
  draw(
    <EditHistoryContext.Provider value={history as never}>
      <StatusView statusID="1" instance={OWN} size="l" />
    </EditHistoryContext.Provider>,
  );
  expect(document.body.textContent).toContain("First words");
  expect(document.body.textContent).not.toContain("Later choice");
});
