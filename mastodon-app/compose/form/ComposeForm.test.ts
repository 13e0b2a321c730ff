/*
 * Exercises the composer's form without drawing it: the tests build a ComposeForm from a request,
 * then read its state, its caret, or whether it can be closed without loss. A form for an edit
 * starts as loading and needs fillIn with the post and its source before changes to it can be
 * compared with anything. A reload or a move to another window is played by handing a copy of
 * toDraft to a second form. Before each test the stubbed storage gets one current account and
 * empty preferences, which the tests then override as they need.
 */
import type { mastodon } from "masto";
import { beforeEach, expect, test, vi } from "vitest";
import type { ComposeRequest } from "../../core/state/sheetRequests.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { saveAccount, setCurrentAccountID } from "../../core/storage/accounts.ts";
import { setPreferences } from "../../core/storage/preferences.ts";
import { createAccount, stubStorage } from "../../core/storage/testStorage.ts";
import { getEditParams } from "../send/postParams.ts";
import { ComposeForm } from "./ComposeForm.ts";
import { changeVisibility } from "./changeVisibility.ts";
import { type ComposeFields, NEW_POLL, pollExpiresIn, readAttachments } from "./fields.ts";

const person = (id: string, acct: string) => ({ id, acct, username: acct }) as mastodon.v1.Account;
/**
 * Its id is the one that beforeEach makes current, so posts by this account count as one's own.
 */
const me = person("1", "me");
const ann = person("2", "ann@far.example");

/**
 * A mention gets its acct as its id too, unlike the accounts above, whose ids are numbers. What is
 * in `more` is spread last and so replaces the defaults, such as the public visibility.
 */
const createPost = (account: mastodon.v1.Account, mentions: string[] = [], more: object = {}) =>
  createStatus("9", {
    account,
    mentions: mentions.map((acct) => ({ id: acct, acct })) as mastodon.v1.StatusMention[],
    visibility: "public",
    spoilerText: "",
    language: "en",
    ...more,
  });

beforeEach(async () => {
  stubStorage();
  const account = createAccount("1", "a.example");
  // The mention "me" has the id "me" and not "1", so the current account can be told among the
  // mentions by this name alone.
  account.info.acct = "me";
  await saveAccount(account);
  setCurrentAccountID("1", "a.example");
  // Clears what an earlier test has chosen; a leftover private visibility would change what later
  // forms begin with.
  setPreferences({});
});

const open = (request: ComposeRequest) => new ComposeForm(request);

test.each<[string, ComposeRequest, string, number | undefined]>([
  [
    "everybody",
    { replyToStatus: createPost(ann, ["me", "bob", "ann@far.example"]) },
    "@ann@far.example @bob ",
    undefined,
  ],
  [
    "the author first",
    { replyToStatus: createPost(ann, ["bob", "cleo"]), replyMode: "author-first" },
    "@ann@far.example \n\n@bob @cleo",
    17,
  ],
  [
    "the author first, where there is nobody else",
    { replyToStatus: createPost(ann), replyMode: "author-first" },
    "@ann@far.example ",
    undefined,
  ],
  [
    "the author alone",
    { replyToStatus: createPost(ann, ["bob"]), replyMode: "author-only" },
    "@ann@far.example ",
    undefined,
  ],
  ["oneself", { replyToStatus: createPost(me, ["me"]) }, "", undefined],
])("an answer to %s begins with its people", (_name, request, text, caret) => {
  const form = open(request);
  expect([form.state.status, form.caret]).toEqual([text, caret]);
});

test.each([
  ["@ann ", undefined],
  ["Half a sentence", undefined],
  ["\nhttps://far.example/9", 0],
  [" #moss", 0],
])(
  "a text that is there already, %j, goes on at its end, or before what is to stand last",
  (status, caret) => {
    // White space at the start of a draft is what makes the constructor set the caret to 0; "Half
    // a sentence" has none there and no tail either, so its caret stays undefined.
    expect(open({ draftStatus: { status } }).caret).toBe(caret);
  },
);

test("an answer that has moved to another window goes on before the names at its end", () => {
  const replyToStatus = createPost(ann, ["bob"]);
  const draftStatus = { uid: "u", status: "@ann@far.example Hello\n\n@bob" };
  // The tail is worked out from the request, not from the draft, and is then looked for at the end
  // of the draft's text: 28 characters less the 6 of "\n\n@bob" give 22, right behind "Hello".
  expect(open({ replyToStatus, replyMode: "author-first", draftStatus }).caret).toBe(22);
});

test.each<["private" | "unlisted" | "public", string[]]>([
  ["private", ["private", "private", "private", "direct"]],
  ["unlisted", ["unlisted", "unlisted", "private", "direct"]],
  ["public", ["public", "unlisted", "private", "direct"]],
])(
  "an answer is no more open than the %s posts that its author likes, nor than the answered one",
  (preferred, expected) => {
    setPreferences({ "posting:default:visibility": preferred });
    const getVisibility = (visibility: string) =>
      open({ replyToStatus: createPost(ann, [], { visibility }) }).state.visibility;
    // Opens one answer for each visibility of the answered post and expects the more closed of the
    // two. With "unlisted" preferred, an answer to a public post is unlisted, and one to a private
    // post is private.
    expect(["public", "unlisted", "private", "direct"].map(getVisibility)).toEqual(expected);
  },
);

test("a new post begins as the user has chosen on the server, whatever case that is written in", () => {
  setPreferences({
    "posting:default:visibility": "private",
    "posting:default:language": "zh-tw",
    "posting:default:quote_policy": "public",
  });
  // The saved quote policy is "public", but a private post can't be quoted by others, so "nobody"
  // wins, as it does in changeVisibility. The language has to come back as "zh-TW", the spelling
  // that the language list is compared with.
  expect(open({}).state).toMatchObject({
    visibility: "private",
    language: "zh-TW",
    quoteApprovalPolicy: "nobody",
  });
});

test("a private person's post begins private, also while the server's preferences can't be had", async () => {
  const account = createAccount("2", "a.example");
  Object.assign(account.info, { source: { privacy: "private", sensitive: false } });
  await saveAccount(account);
  // Makes the import below load the form and its modules afresh, so that nothing they held in
  // memory carries over. The account has to be found again from the session entry and what was
  // saved.
  vi.resetModules();
  sessionStorage.setItem("currentAccount", "2");
  const { ComposeForm: Form } = await import("./ComposeForm.ts");
  expect(new Form({}).state.visibility).toBe("private");
});

test("who may quote, and whether media lie covered, holds for answers as for new posts", () => {
  setPreferences({ "posting:default:quote_policy": "followers", "posting:default:sensitive": true });
  // The answered post is public, so no closed visibility turns the quote policy into "nobody"
  // here.
  const habits = { quoteApprovalPolicy: "followers", sensitiveMedia: true };
  expect(open({}).state).toMatchObject(habits);
  expect(open({ replyToStatus: createPost(ann) }).state).toMatchObject(habits);
});

const picture = { id: "m1", type: "image", url: "https://a.example/a.png", description: "A boat" };

test.each<[string, boolean, () => ComposeForm]>([
  ["nothing", true, () => open({})],
  ["blanks", true, () => open({ draftStatus: { status: "\u3000\n " } })],
  ["a word", false, () => open({ draftStatus: { uid: "u", status: "x" } })],
  ["a name that the client has put there", true, () => open({ draftStatus: { status: "@ann " } })],
  ["the name of whom it answers", true, () => open({ replyToStatus: createPost(ann) })],
  ["the names of all whom it answers", true, () => open({ replyToStatus: createPost(ann, ["bob", "cleo"]) })],
  [
    "that name and an uploaded picture",
    false,
    () =>
      open({
        replyToStatus: createPost(ann),
        draftStatus: { status: "@ann@far.example", mediaAttachments: [picture] },
      }),
  ],
  [
    "a text that failed to be sent with a picture",
    false,
    () => open({ draftStatus: { status: "Long text", mediaAttachments: [picture] } }),
  ],
  ["a poll without a word in it", true, () => open({ draftStatus: { uid: "u", poll: NEW_POLL } })],
  [
    "a choice of a poll",
    false,
    () => open({ draftStatus: { uid: "u", poll: { ...NEW_POLL, options: ["Tea", ""] } } }),
  ],
  ["a content warning", false, () => open({ draftStatus: { uid: "u", spoilerText: "Spiders" } })],
  [
    "the content warning that it answers",
    true,
    () => open({ replyToStatus: createPost(ann, [], { spoilerText: "Spiders" }) }),
  ],
])("closing a composer with %s loses nothing: %s", (_name, isDiscardable, create) => {
  // The rows hold functions because the table is built before beforeEach has run; a form made
  // there would find no storage set up.
  expect(create().isDiscardable()).toBe(isDiscardable);
});

test.each<[string, Partial<ComposeFields>]>([
  ["text", { status: "High tide" }],
  ["content warning", { spoilerText: "Weather" }],
  ["pictures", { mediaAttachments: [] }],
  ["poll", { poll: null }],
])("an edit can be closed until its %s has changed", (_name, changes) => {
  const poll = { id: "p", options: [{ title: "Tea" }, { title: "Coffee" }], multiple: false };
  const editStatus = createPost(me, [], { mediaAttachments: [picture], poll });
  const form = open({ editStatus });
  // While the form is loading, isDiscardable answers false before it compares anything.
  expect(form.isDiscardable()).toBe(false);
  form.fillIn(editStatus, { text: "Low tide", spoilerText: "" });
  expect(form.isDiscardable()).toBe(true);
  // The copy shares no objects with the first form, so the comparison with the start has to go by
  // value. The draft is laid over the post, but what counts as the start still comes from the post
  // and its source.
  const moved = open({ editStatus, draftStatus: structuredClone(form.toDraft()) });
  moved.fillIn(editStatus, { text: "Low tide", spoilerText: "" });
  expect(moved.isDiscardable()).toBe(true);
  form.change(changes);
  expect(form.isDiscardable()).toBe(false);
});

/**
 * The source that both sides start from. Whether a text was changed here or elsewhere is judged
 * against it.
 */
const low = { text: "Low tide", spoilerText: "Tides" };

// The columns are the changes made here, the source that the server gives after the reload, and
// the fields expected. A side that alone has changed a field wins it. If both have, the server's
// version comes first: texts are joined by an empty line, warnings by " / ". A name that the
// server has shortened counts as no change, or the text would stand there twice. A warning dropped
// here stays dropped.
test.each<[string, Partial<ComposeFields>, typeof low, object]>([
  [
    "a text that was corrected elsewhere",
    { spoilerText: "Sea" },
    { ...low, text: "Ebb" },
    { status: "Ebb", spoilerText: "Sea" },
  ],
  [
    "both texts when it was corrected here and elsewhere",
    { status: "Low tide at noon" },
    { ...low, text: "Ebb" },
    { status: "Ebb\n\nLow tide at noon" },
  ],
  [
    "its own text when that has reached the server, which shortens names",
    { status: "Low tide, @oda@a.example " },
    { ...low, text: "Low tide, @oda" },
    { status: "Low tide, @oda@a.example " },
  ],
  [
    "a warning whose words were changed here, and which was taken away elsewhere",
    { spoilerText: "Tides, boats" },
    { text: "Low tide", spoilerText: "" },
    { sensitive: true, spoilerText: "Tides, boats" },
  ],
  [
    "both warnings when it was reworded here and elsewhere",
    { spoilerText: "Tides, boats" },
    { ...low, spoilerText: "Sea" },
    { status: "Low tide", spoilerText: "Sea / Tides, boats" },
  ],
  [
    "a warning that was dropped here, and reworded elsewhere",
    { sensitive: false },
    { ...low, spoilerText: "Sea" },
    { sensitive: false, spoilerText: "" },
  ],
])("an edit that a reload interrupts goes on with %s", (_name, changes, source, expected) => {
  const editStatus = createPost(me, [], { mediaAttachments: [picture] });
  const form = open({ editStatus });
  form.fillIn(editStatus, low);
  form.change(changes);
  // Going through JSON is harsher than structuredClone: undefined members vanish and dates become
  // strings, and the seen versions in the draft have to survive that.
  const again = open({ editStatus, draftStatus: JSON.parse(JSON.stringify(form.toDraft())) });
  // No call of takeIn is needed: fillIn restores the seen versions from the draft, lays the draft
  // over the post and then calls takeIn itself.
  again.fillIn(editStatus, source);
  expect(again.state).toMatchObject(expected);
});

const createPicture = (id: string) => ({ id, type: "image", description: id });
const [sea, boat, gull] = [createPicture("sea"), createPicture("boat"), createPicture("gull")];

// Every row starts from a post with the picture "sea" alone; then come the pictures here, those
// elsewhere, the list expected, and whether both sides had changes. With "sea" and "boat" here and
// nothing elsewhere, "sea" goes, as it was untouched here, and "boat" stays because it was added
// here.
test.each<[string, object[], object[], string[], boolean]>([
  ["one was added in each place", [sea, boat], [sea, gull], ["sea: sea", "boat: boat", "gull: gull"], true],
  ["one was added here and another taken away elsewhere", [sea, boat], [], ["boat: boat"], true],
  ["one was taken away here and another added elsewhere", [], [sea, gull], ["gull: gull"], true],
  [
    "one was described in both places",
    [{ ...sea, description: "Ebb" }],
    [{ ...sea, description: "Low tide" }],
    ["sea: Low tide\n\nEbb"],
    true,
  ],
  ["they were changed here only", [boat], [sea], ["boat: boat"], false],
  ["they were changed elsewhere only", [sea], [gull], ["gull: gull"], false],
])("of the pictures of an edit nothing is lost when %s", (_name, here, elsewhere, expected, isTwofold) => {
  const getPost = (media: object[]) => createPost(me, [], { mediaAttachments: media });
  const form = open({ editStatus: getPost([sea]) });
  form.fillIn(getPost([sea]), low);
  form.change({ mediaAttachments: readAttachments(here) });
  // A try that has never arrived changes nothing.
  form.noteSending();
  // There are two seen versions by now, the post as filled in and the one noted as sent. Changes
  // made elsewhere must be recognised although the second never reached the server.
  expect(form.takeIn(getPost(elsewhere), low)).toBe(isTwofold);
  const list = () => form.state.mediaAttachments.map(({ id, description }) => `${id}: ${description}`);
  expect(list()).toEqual(expected);
  // The first call left the server's version as the sole seen one, so the same answer again brings
  // no news. Without that, descriptions would be joined a second time.
  expect(form.takeIn(getPost(elsewhere), low)).toBe(false);
  expect(list()).toEqual(expected);
});

test("an edit that never arrived isn't taken for the one that was made elsewhere since", () => {
  const editStatus = createPost(me);
  const form = open({ editStatus });
  form.fillIn(editStatus, low);
  form.change({ status: "Low tide at noon" });
  form.noteSending();
  // "Ebb" is neither the text filled in nor the one noted as sent, so it counts as a change from
  // elsewhere and both texts are kept. The warning was untouched here and simply becomes "Sea".
  form.takeIn(editStatus, { text: "Ebb", spoilerText: "Sea" });
  expect(form.state).toMatchObject({ status: "Ebb\n\nLow tide at noon", spoilerText: "Sea" });
});

test("an edit keeps a warning that covers no media", () => {
  // The post says that it isn't sensitive while its source has a warning; the flag alone must not
  // drop the warning's text from what is sent.
  const editStatus = createPost(me, [], { sensitive: false });
  const form = open({ editStatus });
  form.fillIn(editStatus, low);
  expect(getEditParams(form.state)).toMatchObject({ spoilerText: "Tides" });
});

test("pictures that lie covered stay so when the empty warning of their edit is closed", () => {
  const editStatus = createPost(me, [], { mediaAttachments: [picture], sensitive: true });
  const form = open({ editStatus });
  form.fillIn(editStatus, { text: "Low tide", spoilerText: "" });
  // In the form this flag switches the warning field, as its Cancel button does. That the pictures
  // lie covered is a matter of its own and has to be sent as before.
  form.change({ sensitive: false });
  expect(getEditParams(form.state).sensitive).toBe(true);
});

test("an edit without its text can't be sent, unless a draft has brought one", () => {
  const editStatus = createPost(me, [], { mediaAttachments: [picture] });
  const empty = open({ editStatus });
  // With neither source nor draft, fillIn keeps the fields as they are and sets "error". The
  // missing sourceText is what keeps isFilled false.
  empty.fillIn(editStatus);
  expect([empty.isFilled, empty.state.loadState]).toEqual([false, "error"]);
  const moved = open({
    editStatus,
    draftStatus: { uid: "u", status: "High tide", mediaAttachments: [], poll: null },
  });
  // The draft's empty list and its null poll are choices, not gaps, so the post's picture must not
  // come back. The source is still kept beside them as sourceText.
  moved.fillIn(editStatus, { text: "Low tide", spoilerText: "" });
  expect(moved.state).toMatchObject({ status: "High tide", mediaAttachments: [], sourceText: "Low tide" });
});

test("a quote becomes a link in private mentions, and a quote again after them", () => {
  const quoteStatus = createPost(ann, [], { url: "https://far.example/9" });
  const form = open({ quoteStatus, draftStatus: { status: "Look: https://far.example/9, twice" } });
  // Reads form.state anew at each call, since the way back depends on the quoteLink that the step
  // before has set.
  const choose = (visibility: "direct" | "public") => form.change(changeVisibility(form.state, visibility));
  // The text has the address already, so isOwn is false: nothing is added now, and nothing is
  // taken out on the way back to public.
  choose("direct");
  expect([form.activeQuote, form.state.status]).toEqual([null, "Look: https://far.example/9, twice"]);
  choose("public");
  expect([form.activeQuote?.id, form.state.status]).toEqual(["9", "Look: https://far.example/9, twice"]);
  // Without the address in the text, the next switch adds it on a line of its own, and the one
  // after that removes it together with the line break.
  form.change({ status: "Look" });
  choose("direct");
  expect(form.state.status).toBe("Look\nhttps://far.example/9");
  choose("public");
  expect(form.state.status).toBe("Look");
});

test("a poll that is edited runs at least as long as before", () => {
  vi.useFakeTimers({ now: 0 });
  const inSeconds = (seconds: number) => new Date(seconds * 1000).toISOString();
  // The clock stands at 0, so each moment is also the time left. It goes up to the next length on
  // offer: 60 gives 300, and 3601, just over an hour, gives 21,600. More than the longest is cut
  // to 604,800, and no end at all gives a day.
  expect([undefined, inSeconds(60), inSeconds(3601), inSeconds(9_999_999)].map(pollExpiresIn)).toEqual([
    86_400, 300, 21_600, 604_800,
  ]);
  vi.useRealTimers();
});

// The columns are the seconds left, what is chosen in the form, and the seconds sent. The time
// left goes out as it is, but never below 300, even when it is negative. A choice clears
// expiresAt, and then expiresIn counts.
test.each([
  ["runs on for the time that is left", 7200, {}, 7200],
  ["gets the least time that servers take, when less is left", 60, {}, 300],
  ["is opened again for the least time, once it has ended", -60, {}, 300],
  ["runs as long as somebody has chosen", 7200, { expiresIn: "3600", expiresAt: null }, 3600],
])("with an edit a poll %s", (_name, secondsLeft, change, expected) => {
  // Fakes the date alone, so that timers and promises go on as usual.
  vi.useFakeTimers({ now: 0, toFake: ["Date"] });
  const poll = {
    options: [{ title: "Tea", votesCount: null }],
    expiresAt: new Date(secondsLeft * 1000).toISOString(),
  };
  // The form is opened on a post without a poll; the poll comes with the newer post that fillIn
  // gets. Its null votesCount is why hideTotals is expected below.
  const form = open({ editStatus: createPost(me) });
  form.fillIn(createPost(me, [], { poll }), { text: "Tea?", spoilerText: "" });
  if (form.state.poll) form.change({ poll: { ...form.state.poll, ...change } });
  expect(getEditParams(form.state).poll).toMatchObject({
    options: ["Tea"],
    expiresIn: expected,
    hideTotals: true,
  });
  vi.useRealTimers();
});
