import { naddrEncode, npubEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { GROUP_CHAT_APP_URL } from "./constants/urls.ts";
import { createFakeEvent } from "./events/createFakeEvent.ts";
import * as links from "./links.ts";

const anna = "a".repeat(64);
const npub = npubEncode(anna);
const emojiSet = createFakeEvent({ kind: 30030, pubkey: anna, tags: [["d", "set"]] });

test.each([
  [links.toNoteList({ hashtag: "Nostr", kinds: [30023] }), "/notes?t=nostr&k=30023"],
  [links.toNoteList({ kinds: [1, 20], search: "a b", domain: "x.y" }), "/notes?k=1&k=20&s=a+b&d=x.y"],
  [links.toNoteList({}), "/notes?"],
  [links.toProfileList({ domain: "x.y" }), "/users?d=x.y"],
  [links.toRelay("wss://relay.example/path"), "/relays/wss%3A%2F%2Frelay.example%2Fpath"],
  [links.toSearch(), "/search"],
  [links.toSearch({ type: "notes", search: "" }), "/search?t=notes&q="],
  [links.toRelaySettings("mailbox"), "/settings/relays#mailbox"],
  [links.toGroupChat("wss://groups.example/", "abc"), `${GROUP_CHAT_APP_URL}/groups.example/abc`],
  [links.toDm(anna), `/dms/${npub}`],
  [links.toProfile(npub), `/users/${npub}`],
  [
    links.toEmojiSetEditor(emojiSet),
    `/emoji-set-editor/${naddrEncode({ kind: 30030, pubkey: anna, identifier: "set" })}`,
  ],
])("%s", (link, address) => {
  expect(link).toBe(address);
});

test.each(["wss://relay.example/?a=1&b=2", "wss://relay.example/100%/#a+b"])(
  "a shared link holds %s whole, however it is written",
  (url) => {
    expect(new URL(links.toRelayShareUrl(url)).searchParams.get("r")).toBe(url);
  },
);
