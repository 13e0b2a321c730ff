/*
 * Judges and converts the state of a composer. `hasContent` and `isComplete` look at the input
 * directly, while `toDraftContent` turns it into what is stored. `isChanged` sends the current
 * input through that same conversion, so both sides of its comparison have one form.
 */
import type { JSONContent } from "@tiptap/core";
import type { PostTargetItem, WrittenDraft } from "../../services/database/records.ts";
import type { AccountPointer } from "../../services/settings/account.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { getTargetUrls } from "../options/postTargets.ts";
import { endPlaceholders, endPlaceholdersIn } from "../uploads/uploadPlaceholders.ts";
import type { PostContent } from "./buildPostEvent.ts";
import { collectCustomEmojis, collectImetaTags, collectUploaders } from "./draftAssets.ts";
import { isAnonymousAccount } from "./postAccounts.ts";

/** All that the user has set for one post. */
export interface PostInput extends Omit<PostContent, "pubkey"> {
  getEditorJson: () => JSONContent | undefined;
  postAsAccount: AccountPointer | null;
  targets: PostTargetItem[];
  minPow: number;
  defaultContent: string;
  openFrom: string[];
}

/**
 * Blank options don't count: "yes", " " and "" make one. Options left over from a poll that was
 * switched off count as none.
 */
const countOptions = ({ isPoll, pollCreateData }: PostInput): number =>
  isPoll ? pollCreateData.options.filter((option) => option.trim() !== "").length : 0;

export const hasContent = (input: PostInput): boolean => input.text.trim() !== "" || countOptions(input) > 0;

/** Whether the post is complete. Who may post it, and when, is another question. */
export function isComplete(input: PostInput): boolean {
  // A poll needs a question and two options that aren't blank, and a highlighted passage can't
  // stand in for the question.
  if (input.isPoll) return input.text.trim() !== "" && countOptions(input) >= 2;
  // A protected post needs at least one target that yields a relay address.
  const isAnywhere = !input.isProtectedEvent || getTargetUrls(input.targets).length > 0;
  return isAnywhere && (input.text.trim() !== "" || Boolean(input.highlightedText));
}

type DraftContent = Omit<WrittenDraft, "id" | "pubkey" | "createdAt" | "updatedAt" | "previewEvent">;

export function toDraftContent(input: PostInput): DraftContent {
  const { parentStuff, postAsAccount, targets, defaultContent, openFrom } = input;
  // Uploads end with the editor.
  const text = endPlaceholders(input.text);
  const editorJson = input.getEditorJson();
  // Anonymity hangs on the very object that `createAnonymousAccount` returned, so `postAsAccount`
  // must arrive here uncopied. An anonymous draft stores neither the account nor its uploaders,
  // only the flag. For other accounts just two members are copied, which keeps an `nsec` on the
  // pointer out of the draft.
  const isAnonymous = isAnonymousAccount(postAsAccount);
  return {
    status: "draft",
    editorJson: editorJson && endPlaceholdersIn(editorJson),
    text,
    mentions: input.mentions,
    isNsfw: input.isNsfw,
    addClientTag: input.addClientTag,
    isProtectedEvent: input.isProtectedEvent,
    isPoll: input.isPoll,
    pollCreateData: input.pollCreateData,
    isAnonymous,
    postAsAccount:
      postAsAccount && !isAnonymous
        ? { pubkey: postAsAccount.pubkey, signerType: postAsAccount.signerType }
        : undefined,
    additionalRelayUrls: getTargetUrls(targets),
    postTargetItems: targets,
    minPow: input.minPow,
    ...getParent(parentStuff),
    defaultContent: defaultContent || undefined,
    highlightedText: input.highlightedText,
    openFrom,
    imetaTags: collectImetaTags(text),
    uploaders: isAnonymous ? undefined : collectUploaders(text),
    customEmojis: collectCustomEmojis(text),
  };
}

/**
 * At most one of the two members is set, and without a parent both are undefined.
 */
export const getParent = (stuff: Stuff | undefined) => ({
  parentEvent: typeof stuff === "string" ? undefined : stuff,
  parentEventCoordinate: typeof stuff === "string" ? stuff : undefined,
});

/**
 * `editorJson` is left out, as `text` already stands for it, and so are the asset maps, which
 * follow from the text and from what the services know at the moment.
 */
const COMPARED = [
  "text",
  "isNsfw",
  "isPoll",
  "addClientTag",
  "isAnonymous",
  "isProtectedEvent",
  "minPow",
  "mentions",
  "pollCreateData",
  "additionalRelayUrls",
  "postTargetItems",
] as const satisfies (keyof DraftContent)[];

/** Whether a draft says anything else than the composer does now. */
export function isChanged(input: PostInput, draft: DraftContent): boolean {
  const content = toDraftContent(input);
  // Compares JSON strings, so order matters: the same two mentions the other way round count as a
  // change.
  return COMPARED.some((member) => JSON.stringify(content[member]) !== JSON.stringify(draft[member]));
}
