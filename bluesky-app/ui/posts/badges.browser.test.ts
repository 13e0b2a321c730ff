/*
 * Browser tests of the badges on posts and accounts. They render templates into one shared holder
 * and read back its text and titles. The two badges that open a dialog are clicked, and their
 * message is awaited in the document, since the dialog's code is loaded on demand.
 */
import { html, render } from "lit-html";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { PostView, Profile } from "../../core/wire.ts";
import { makePost } from "../../dataLayer/requests/fixture.ts";
import { makeAccount } from "../testKit.ts";
import { whoCanReplyBadgeTemplate } from "./badges.ts";
import { postHeaderTextTemplate } from "./postHeaderText.ts";

const holder = document.createElement("div");
// Set while the module loads, so it is in place before a test opens a dialog.
scrollLocks.setContainerProvider(() => holder);
/**
 * Line breaks and indentation in the templates become part of the text, so runs of white space
 * shrink to one space before comparing. A missing element gives undefined, which lets a waiting
 * check fail and try again.
 */
const getText = (root: Element | null | undefined) => root?.textContent?.replace(/\s+/g, " ").trim();

// Replacing all of the body's children also removes a dialog left by the previous test, which a
// later query would otherwise find first.
beforeEach(() => document.body.replaceChildren(holder));
afterEach(() => render("", holder));

// The columns are the verifier status, the verified status and the expected title, with null for
// no badge. A valid verifier needs no verification of its own, while an invalid one shows a badge
// only if it is itself verified.
test.each([
  [undefined, undefined, null],
  ["none", "valid", "Verified"],
  ["none", "invalid", null],
  ["valid", "none", "Trusted Verifier"],
  ["invalid", "valid", "Trusted Verifier"],
  ["invalid", "none", null],
])("an account that verifies: %s, that is verified: %s", (trustedVerifierStatus, verifiedStatus, title) => {
  // With no verified status this is undefined, so the first row tests an account that has no
  // verification data at all.
  const verification = verifiedStatus && { trustedVerifierStatus, verifiedStatus, verifications: [] };
  const author = makeAccount("a", { verification } as Partial<Profile>);
  render(postHeaderTextTemplate({ author }), holder);
  expect(holder.querySelector<HTMLElement>(".verification-badge")?.title ?? null).toBe(title);
});

// The surrounding click handler stands for a post or row that opens on a click; the badge has to
// keep its own click from reaching it.
test("a header without links is plain text; the robot's badge explains itself and opens nothing around it", async () => {
  const onClickAround = vi.fn();
  const author = makeAccount("a", { labels: [{ src: "did:plc:x", uri: "did:plc:a", val: "bot", cts: "" }] });
  const header = postHeaderTextTemplate({ author, enableProfileLink: false, includeHandle: false });
  render(html`<div @click=${onClickAround}>${header}</div>`, holder);
  expect([getText(holder), holder.querySelector("a")]).toEqual(["a", null]);
  holder.querySelector<HTMLElement>('[title="Automated Account"]')?.click();
  await vi.waitFor(() =>
    expect(getText(document.querySelector("dialog"))).toContain(
      "This account has been marked as automated by its owner.",
    ),
  );
  expect(onClickAround).not.toHaveBeenCalled();
});

/**
 * Builds a threadgate rule as it appears in a record: rule("mentionRule") has the $type
 * "app.bsky.feed.threadgate#mentionRule".
 */
const rule = (kind: string, members = {}) => ({ $type: `app.bsky.feed.threadgate#${kind}`, ...members });
const LIST = "at://did:plc:a/app.bsky.graph.list/1";
// Each row gives the badge text, the allow list and the sentence in the dialog. An absent list
// lets everybody reply, while an empty one lets nobody. The rows also cover joining two and three
// rules, a list whose name is not known and a rule of an unknown kind.
test.each([
  ["Everybody can reply", undefined, "Everybody can reply to this post."],
  ["Replies disabled", [], "Replies to this post are disabled."],
  ["Some people can reply", [rule("mentionRule")], "Only mentioned users can reply."],
  [
    "Some people can reply",
    [rule("mentionRule"), rule("followerRule")],
    "Only mentioned users, and users following @a.example can reply.",
  ],
  [
    "Some people can reply",
    [rule("followingRule"), rule("mentionRule"), rule("listRule", { list: LIST })],
    "Only users followed by @a.example, mentioned users, and Friends members can reply.",
  ],
  ["Some people can reply", [rule("listRule", { list: "at://gone" })], "Only list members can reply."],
  [
    "Some people can reply",
    [rule("mentionRule"), rule("moonRule")],
    "This post has an unknown type of threadgate on it. Your app may be out of date.",
  ],
])("%s: %o", async (text, allow, sentence) => {
  const threadgate = { record: { allow }, lists: [{ uri: LIST, name: "Friends" }] };
  // Quoting is disabled in every case, which is why each expected message ends with the same extra
  // sentence.
  const post = { ...makePost("a/1"), threadgate, viewer: { embeddingDisabled: true } } as unknown as PostView;
  render(whoCanReplyBadgeTemplate({ post }), holder);
  expect(getText(holder)).toBe(text);
  holder.querySelector("button")?.click();
  // Queries the document anew at each attempt, because the dialog does not exist yet right after
  // the click.
  const getMessage = () => getText(document.querySelector("dialog .modal-dialog-message"));
  await vi.waitFor(() => expect(getMessage()).toBe(`${sentence} No one but the author can quote this post.`));
});
