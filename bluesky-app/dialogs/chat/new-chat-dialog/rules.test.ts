import { describe, expect, it } from "vitest";
import type { Profile } from "../../../core/wire.ts";
import { createOutage, createRefusal } from "../../../dataLayer/requests/fixture.ts";
import { canBeAddedToGroup, canBeMessaged, partitionRows } from "./eligibility.ts";
import { createChatErrorToastMessage, createGroupErrorToastMessage } from "./errorToasts.ts";

const account = (name: string, chat?: object, isFollower = false): Profile =>
  ({
    did: name,
    handle: name,
    associated: chat ? { chat } : undefined,
    viewer: isFollower ? { followedBy: "at://x" } : undefined,
  }) as Profile;

describe("who can be reached", () => {
  it.each([
    // allowIncoming, allowGroupInvites, then [message, group] for a stranger and for a follower
    ["all", undefined, [true, true], [true, true]],
    ["none", undefined, [false, false], [false, false]],
    ["following", undefined, [false, false], [true, true]],
    ["something new", undefined, [false, false], [false, false]],
    ["all", "none", [true, false], [true, false]],
    ["all", "following", [true, false], [true, true]],
    ["none", "all", [false, true], [false, true]],
    ["all", "something new", [true, false], [true, false]],
  ])("messages from %s, groups from %s", (allowIncoming, allowGroupInvites, stranger, follower) => {
    const read = (isFollower: boolean) => {
      const profile = account("a", { allowIncoming, allowGroupInvites }, isFollower);
      return [canBeMessaged(profile), canBeAddedToGroup(profile)];
    };
    expect([read(false), read(true)]).toEqual([stranger, follower]);
  });

  it("is followers alone where nothing is declared", () => {
    expect([account("a"), account("a", undefined, true)].map(canBeMessaged)).toEqual([false, true]);
  });
});

it("lists everybody but the reader once, whoever can be reached first", () => {
  const open = { allowIncoming: "all" };
  const found = [
    account("closed"),
    account("b", open),
    account("me", open),
    account("b", open),
    account("a", open),
  ];
  expect(partitionRows(found, "me").map(({ did }) => did)).toEqual(["b", "a", "closed"]);
});

it.each([
  [new TypeError("Failed to fetch"), /^A network error occurred/, /^A network error occurred/],
  // Tokens that run out offline can't be renewed.
  [createOutage(new Error("Token refresh failed")), /^A network error occurred/, /^A network error occurred/],
  ["BlockedActor", /^This user has blocked you/, /^One of the selected recipients has blocked you/],
  // The name says one thing, and what people can choose the other: whom they follow may write to them.
  ["NotFollowedBySender", /don't follow each other/, /don't follow each other/],
  ["UserForbidsGroups", /starting the chat, please/, /does not allow group chats/],
  ["constructor", /starting the chat, please/, /starting the group chat, please/],
  [
    createRefusal(400, { error: "InvalidRequest", message: "recipient has disabled incoming messages" }),
    /\(recipient has disabled/,
    /\(recipient has disabled/,
  ],
])("says why %s was in the way", (cause, chat, group) => {
  const error = typeof cause === "string" ? createRefusal(400, { error: cause }) : cause;
  expect(createChatErrorToastMessage(error)).toMatch(chat);
  expect(createGroupErrorToastMessage(error)).toMatch(group);
});
