/*
 * Holds the wording of notifications as tables: sentences by type, reasons for lost connections by
 * event, moderation messages by action, and labels for policy filters. The first two tables hold
 * functions that build the text from parameters; the last two hold plain messages that whoever
 * shows them must still pass through t. Lookups by an unknown key give undefined, which the types
 * of the first three tables admit, so callers have to check for it.
 */
import type { ComponentChildren, VNode } from "preact";
import { RichText } from "../../core/i18n/RichText.tsx";
import { type Message, msg, t } from "../../core/i18n/t.ts";
import { EmojiReactionText } from "../../core/kit/notifications/EmojiReactionText.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";

/**
 * One set of parameters for all sentences; each text takes only what it needs, and the optional
 * ones belong to particular types.
 */
export interface NotificationTextParams {
  /** The name of the account, drawn already */
  account: ComponentChildren;
  /** How many people */
  count: number;
  /**
   * Matters only when one person acted; with several people the texts speak of a single post or
   * reply.
   */
  postsCount: number;
  /**
   * Selects between "your reply" and "your post" inside the plural texts.
   */
  postType: "reply" | "post";
  /** Goes around the number of people. */
  subject: VNode;
  /**
   * The account that was reported. Without it the report's sentence is left out.
   */
  targetAccount?: ComponentChildren;
  /**
   * Whom or what the connections were lost with.
   */
  name?: string;
  year?: string | number;
  emoji?: string;
  /**
   * Either an address or an object with addresses, such as a custom emoji of the post.
   */
  emojiURL?: string | { url?: string | null; staticUrl?: string | null } | null;
}

type NotificationText = (params: NotificationTextParams) => ComponentChildren;

/** What the texts that count people name */
function getCounts({ account, count, postsCount, postType }: NotificationTextParams) {
  // The short form appears under both 0 and 1 because the reply wording uses {0} and the post
  // wording {1}. The plain count is passed along too, since the plural rule has to choose by the
  // real number and not by its shortened text.
  const short = shortenNumber(count);
  return { account, count, postsCount, postType, 0: short, 1: short };
}

/** What goes around the number of people in them, once for each way to say it */
function getCountElements({ count, subject }: NotificationTextParams) {
  // Its title keeps the full number readable where the text shows a shortened one. The places in
  // the array answer to the tags: <0> and <2> are the subject, <1> and <3> the number within it.
  // Texts with one wording for several people use just the first pair.
  const number = <span title={String(count)} />;
  return [subject, number, subject, number];
}

/**
 * Shared by three type names below, so they all read alike. A missing emoji becomes an empty text.
 */
const EmojiReaction: NotificationText = ({ account, emoji = "", emojiURL }) => (
  <EmojiReactionText account={account} emoji={emoji} emojiURL={emojiURL} />
);

/** The sentence of each type of notification. Mentions and quotes have none: their post speaks. */
export const NOTIFICATION_TEXTS: Readonly<Record<string, NotificationText | undefined>> = {
  status: ({ account }) => <RichText text="{account} published a post." values={{ account }} />,
  // Decides by people first, then posts, then kind of post. One person and 3 posts give "{account}
  // boosted 3 of your posts."; one person and one reply give "{account} boosted your reply."; 4
  // people give "4 people boosted your post." however many posts there are. The numbered tags must
  // keep to the order of getCountElements.
  reblog: (params) => (
    <RichText
      text="{count, plural, =1 {{postsCount, plural, =1 {{postType, select, reply {{account} boosted your reply.} other {{account} boosted your post.}}} other {{account} boosted {postsCount} of your posts.}}} other {{postType, select, reply {<0><1>{0}</1> people</0> boosted your reply.} other {<2><3>{1}</3> people</2> boosted your post.}}}}"
      values={getCounts(params)}
      components={getCountElements(params)}
    />
  ),
  // Built like the boosts, and so is the combined type after it: a change to the tags or
  // placeholders of one has to respect the same shared values and elements.
  favourite: (params) => (
    <RichText
      text="{count, plural, =1 {{postsCount, plural, =1 {{postType, select, reply {{account} liked your reply.} other {{account} liked your post.}}} other {{account} liked {postsCount} of your posts.}}} other {{postType, select, reply {<0><1>{0}</1> people</0> liked your reply.} other {<2><3>{1}</3> people</2> liked your post.}}}}"
      values={getCounts(params)}
      components={getCountElements(params)}
    />
  ),
  "favourite+reblog": (params) => (
    <RichText
      text="{count, plural, =1 {{postsCount, plural, =1 {{postType, select, reply {{account} boosted & liked your reply.} other {{account} boosted & liked your post.}}} other {{account} boosted & liked {postsCount} of your posts.}}} other {{postType, select, reply {<0><1>{0}</1> people</0> boosted & liked your reply.} other {<2><3>{1}</3> people</2> boosted & liked your post.}}}}"
      values={getCounts(params)}
      components={getCountElements(params)}
    />
  ),
  // No post is involved, so the count alone decides: one person is named, more are given as a
  // number that the subject wraps.
  follow: (params) => (
    <RichText
      text="{count, plural, =1 {{account} followed you.} other {<0><1>{0}</1> people</0> followed you.}}"
      values={getCounts(params)}
      components={getCountElements(params)}
    />
  ),
  "admin.sign_up": (params) => (
    <RichText
      text="{count, plural, =1 {{account} signed up.} other {<0><1>{0}</1> people</0> signed up.}}"
      values={getCounts(params)}
      components={getCountElements(params)}
    />
  ),
  follow_request: ({ account }) => (
    <RichText text="{account} requested to follow you." values={{ account }} />
  ),
  // The plain key covers a poll of which it isn't known whether the user made it or voted. The two
  // suffixed keys are no types of the server; getTextKey chooses them.
  poll: () => t("A poll you have voted in or created has ended."),
  "poll-self": () => t("A poll you have created has ended."),
  "poll-voted": () => t("A poll you have voted in has ended."),
  // The account may be missing, and the sentence then speaks of the post without naming an editor.
  update: ({ account }) =>
    account ? (
      <RichText text="{account} edited a post." values={{ account }} />
    ) : (
      t("A post you interacted with has been edited.")
    ),
  quoted_update: ({ account }) => (
    <RichText text="{account} edited a post you have quoted." values={{ account }} />
  ),
  "admin.report": ({ account, targetAccount }) =>
    targetAccount && (
      <RichText text="{account} reported {targetAccount}" values={{ account, targetAccount }} />
    ),
  // The name is the target of the event, set in italics by the single element.
  severed_relationships: ({ name }) => (
    <RichText text="Lost connections with <0>{name}</0>." values={{ name }} components={[<i />]} />
  ),
  moderation_warning: () => <b>{t("Moderation warning")}</b>,
  emoji_reaction: EmojiReaction,
  reaction: EmojiReaction,
  "pleroma:emoji_reaction": EmojiReaction,
  // Calls t when it is drawn, not when the table is built.
  annual_report: ({ year }) => t("Your {year} #Wrapstodon is here!", { year }),
  added_to_collection: ({ account }) => (
    <RichText text="{account} added you to a collection." values={{ account }} />
  ),
  collection_update: ({ account }) => (
    <RichText text="{account} edited a collection you're in." values={{ account }} />
  ),
};

interface SeveranceParams {
  /** The user's server */
  from: string;
  targetName: string;
  /**
   * Both numbers appear in the texts about blocked domains; the one about a suspended account
   * doesn't mention them.
   */
  followersCount: number;
  followingCount: number;
}

/** Why connections were lost, by the type of the event */
export const SEVERED_RELATIONSHIP_TEXTS: Readonly<
  Record<string, ((params: SeveranceParams) => ComponentChildren) | undefined>
> = {
  // Here <0> is the server and <1> the target, so the elements need two entries.
  account_suspension: ({ from, targetName }) => (
    <RichText
      text="An admin from <0>{from}</0> has suspended <1>{targetName}</1>, which means you can no longer receive updates from them or interact with them."
      values={{ from, targetName }}
      components={[<i />, <i />]}
    />
  ),
  domain_block: ({ from, targetName, followersCount, followingCount }) => (
    <RichText
      text="An admin from <0>{from}</0> has blocked <1>{targetName}</1>. Affected followers: {followersCount}, followings: {followingCount}."
      values={{ from, targetName, followersCount, followingCount }}
      components={[<i />, <i />]}
    />
  ),
  // The user did this, so no server is named and the target moves to <0>, with a single element to
  // match.
  user_domain_block: ({ targetName, followersCount, followingCount }) => (
    <RichText
      text="You have blocked <0>{targetName}</0>. Removed followers: {followersCount}, followings: {followingCount}."
      values={{ targetName, followersCount, followingCount }}
      components={[<i />]}
    />
  ),
};

/** What the moderators of the user's server have done, by the action */
export const MODERATION_WARNING_TEXTS: Readonly<Record<string, Message | undefined>> = {
  none: msg("Your account has received a moderation warning."),
  disable: msg("Your account has been disabled."),
  mark_statuses_as_sensitive: msg("Some of your posts have been marked as sensitive."),
  delete_statuses: msg("Some of your posts have been deleted."),
  sensitive: msg("Your posts will be marked as sensitive from now on."),
  silence: msg("Your account has been limited."),
  suspend: msg("Your account has been suspended."),
};

/** The filters of the server's notification policy */
export const NOTIFICATION_POLICY_FILTERS = {
  forNotFollowing: msg("People you don't follow"),
  forNotFollowers: msg("People not following you"),
  forNewAccounts: msg("New accounts"),
  forPrivateMentions: msg("Unsolicited private mentions"),
  forLimitedAccounts: msg("Moderated accounts"),
  forBots: msg("Bot accounts"),
} as const;
