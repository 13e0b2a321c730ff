/*
 * Checks the helpers that turn chat events into text, read links and find a draft's files. The
 * small builders at the top make just the members that a helper reads and cast them to the full
 * types, so a helper that starts to read more may need more from them. Most cases are tables of
 * input and expected output. The links are tested with a host from the configuration, so they
 * follow its settings.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { IN_APP_LINK_DOMAINS } from "../config.ts";
import {
  attachJoinLinkPreviewToEmbed,
  getConvoPreviewText,
  getInteractionProfileDids,
  getInviteCodeFromUrl,
  getLastInteraction,
  getLocalRefsFromDraft,
  getSystemMessageDisplayText,
  groupReactions,
  parseYouTubeStartTime,
  parseYouTubeVideoFromUrl,
} from "../dataHelpers.ts";
import type { ChatInteraction, ConvoView, Draft, JoinLinkPreview, SystemMessageView } from "../wire.ts";

const TYPES = "chat.bsky.convo.defs#";
const me = { did: "did:plc:me" };
/**
 * Extra members are spread last and so replace the defaults, as the case with an empty text does.
 */
const message = (did: string, members: object = {}) =>
  ({
    $type: `${TYPES}messageView`,
    sender: { did },
    text: "Hi",
    sentAt: "2026-01-01T00:00:00Z",
    ...members,
  }) as ChatInteraction;
/**
 * Its moment is that of the message above, but written with milliseconds.
 */
const reaction = (members: object = {}) =>
  ({
    $type: `${TYPES}messageAndReactionView`,
    message: { text: "", sender: me },
    reaction: { sender: { did: "did:plc:b" }, value: "🎉", createdAt: "2026-01-01T00:00:00.000Z" },
    ...members,
  }) as unknown as ChatInteraction;
/**
 * The type is joined to a fixed beginning: "LockConvo" gives a data type that ends in
 * systemMessageDataLockConvo.
 */
const system = (type: string, data: object = {}) =>
  ({
    $type: `${TYPES}systemMessageView`,
    data: { $type: `${TYPES}systemMessageData${type}`, ...data },
  }) as unknown as SystemMessageView;

// Brings console.warn back after the test that silences it, so that later warnings are seen.
afterEach(() => vi.restoreAllMocks());

describe("a conversation's last event", () => {
  it("is the reaction when both carry the same moment, however it is written", () => {
    // Compared as text, the message would seem later, since "Z" sorts after "." in "00Z" and
    // "00.000Z". The reaction wins only if the two are compared as times and a tie goes to it.
    const convo = { lastMessage: message("a"), lastReaction: reaction() } as Pick<
      ConvoView,
      "lastMessage" | "lastReaction"
    >;
    expect(getLastInteraction(convo)).toBe(convo.lastReaction);
    expect(getLastInteraction({})).toBeNull();
  });

  // What makes a group is its kind. The other conversation has none and must be read as one
  // between two people.
  const group = { kind: { $type: `${TYPES}groupConvo` } } as ConvoView;
  const direct = {} as ConvoView;
  // Just did:plc:b has a profile here, so did:plc:c appears as "Someone" in the cases below.
  const profiles = [{ did: "did:plc:b", handle: "b.example", displayName: "Bea" }];
  // A message of one's own begins with "You:", and another's name is put before the text in a
  // group but not in a direct chat. Reactions name the person in both. Without text, an embedded
  // record reads as a quoted post.
  it.each([
    [message(me.did), direct, "You: Hi"],
    [message("did:plc:b"), direct, "Hi"],
    [message("did:plc:b"), group, "Bea: Hi"],
    [message("did:plc:c"), group, "Someone: Hi"],
    [
      message("did:plc:b", { text: "", embed: { $type: "app.bsky.embed.record#view" } }),
      direct,
      "(quoted post)",
    ],
    [reaction(), direct, "Bea reacted 🎉 to "],
    [reaction({ message: { text: "Hi", sender: me } }), direct, 'Bea reacted 🎉 to "Hi"'],
    [system("MemberJoin", { member: { did: "did:plc:b" } }), group, "Bea joined the group"],
    [system("AddMember", { member: { did: "did:plc:c" } }), group, "Someone was added to the group"],
  ])("reads as one line %#", (interaction, convo, text) => {
    expect(getConvoPreviewText(interaction, { currentUser: me, convo, profiles })).toBe(text);
  });

  it("warns of an event that it doesn't know", () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    // Lacks the usual beginning of a type, and the warning has to repeat it just as it came.
    const unknown = { $type: "new" } as unknown as ChatInteraction;
    expect(getConvoPreviewText(unknown, { currentUser: me, convo: direct, profiles })).toBe("");
    expect(warn).toHaveBeenCalledWith("Unknown interaction type: new");
  });

  it("names a member only where the text has a place for one", () => {
    // The name is passed and must be ignored, as the text about locking has no place for it.
    // Further down, a missing title shortens the text, and an unknown type falls back to a general
    // one.
    expect(getSystemMessageDisplayText(system("LockConvo"), { memberName: "Bea" })).toBe("Chat locked");
    expect(getSystemMessageDisplayText(system("EditGroup", { newName: "Cats" }))).toBe(
      "Chat title changed to Cats",
    );
    expect(getSystemMessageDisplayText(system("EditGroup"))).toBe("Chat title changed");
    expect(getSystemMessageDisplayText(system("Other"))).toBe("Chat updated");
  });

  it("tells whose profiles it needs, and groups reactions by value", () => {
    const by = (did: string, value: string) => ({ sender: { did }, value, createdAt: "" });
    const reactions = [by("a", "🎉"), by("b", "👍"), by("c", "🎉")];
    // The sender comes first, then those who reacted, in the order of their reactions.
    expect(getInteractionProfileDids(message("m", { reactions }))).toEqual(["m", "a", "b", "c"]);
    // Groups stand in the order in which their value first appears: 🎉 from a and c counts 2 and
    // stays ahead of 👍, although b reacted before c.
    expect(groupReactions(reactions)).toEqual([
      { value: "🎉", senders: [{ did: "a" }, { did: "c" }], count: 2 },
      { value: "👍", senders: [{ did: "b" }], count: 1 },
    ]);
  });
});

describe("links", () => {
  const host = IN_APP_LINK_DOMAINS[0];
  // Codes of seven and ten characters pass, those of six and eleven don't, and neither does a
  // slash at the end. The address that begins with // looks like a path but leads to another host,
  // so it must give null.
  it.each([
    ["/chat/abcdefg", "abcdefg"],
    ["/chat/abcdefg?x=1#y", "abcdefg"],
    [`https://${host}/chat/abc1234567?x`, "abc1234567"],
    ["/chat/abcdef", null],
    ["/chat/abcdefghijk", null],
    ["/chat/abcdefg/", null],
    ["//other.example/chat/abcdefg", null],
    ["https://other.example/chat/abcdefg", null],
    ["not an address", null],
  ])("finds the invite in %s", (address, code) => expect(getInviteCodeFromUrl(address)).toBe(code));

  it("turns a link card into an invite, and leaves an embed with this preview alone", () => {
    const preview = { $type: "chat.bsky.group.defs#joinLinkPreviewView", code: "abcdefg" } as JoinLinkPreview;
    const card = {
      $type: "app.bsky.embed.external#view",
      external: { uri: "x", title: "", description: "" },
    } as const;
    const embed = attachJoinLinkPreviewToEmbed(card, preview);
    expect(embed).toEqual({ $type: "chat.bsky.embed.joinLink#view", joinLinkPreview: preview });
    // The embed already has this very preview, so null says that there is nothing to change.
    expect(embed && attachJoinLinkPreviewToEmbed(embed, preview)).toBeNull();
  });

  // The time 1m30s is 60 + 30 = 90 seconds, and one that can't be read counts as 0 without losing
  // the video. An id may contain _ and -, but %22 decodes to a quotation mark, which makes the
  // address no video at all.
  it.each([
    ["https://youtu.be/a_b-1?t=1m30s", { videoId: "a_b-1", startTime: 90, isShort: false }],
    ["https://www.youtube.com/watch?v=abc", { videoId: "abc", startTime: 0, isShort: false }],
    ["https://m.youtube.com/shorts/abc", { videoId: "abc", startTime: 0, isShort: true }],
    ["https://youtube.com/live/abc?t=x", { videoId: "abc", startTime: 0, isShort: false }],
    ["https://youtube.com/watch", null],
    ["https://youtube.com/watch?v=a%22b", null],
    ["https://example.com/watch?v=abc", null],
  ])("reads the video of %s", (address, video) => expect(parseYouTubeVideoFromUrl(address)).toEqual(video));

  it("reads start times", () => {
    // 1h2m3s is 3600 + 120 + 3 = 3723. In 1m90x the end has no known unit, and the whole text then
    // gives 0, not the 60 of its first part.
    expect(["90", "45s", "1h2m3s", "abc", "", "1m90x"].map(parseYouTubeStartTime)).toEqual([
      90, 45, 3723, 0, 0, 0,
    ]);
  });
});

describe("drafts", () => {
  it("name their stored media, a gallery before single images", () => {
    const media = (path: string) => ({ localRef: { path } });
    // The first post has a gallery, so its own image:2 is passed over, as is the gallery item
    // without a stored file. The image:2 in the result comes from the second post, which is why it
    // stands after video:3.
    const draft = {
      posts: [
        {
          text: "",
          embedGallery: { items: [media("image:1"), {}] },
          embedImages: [media("image:2")],
          embedVideos: [media("video:3")],
        },
        { text: "", embedImages: [media("image:2")] },
      ],
    } as unknown as Draft;
    expect(getLocalRefsFromDraft(draft)).toEqual(["image:1", "video:3", "image:2"]);
  });
});
