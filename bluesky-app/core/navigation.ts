/*
 * Builds the client's paths and the absolute addresses made from them. Profile links are the base:
 * links to posts, feeds and lists append their segments to one, and the permalinks put an origin
 * before the finished path. Text from records goes through encodePathSegment, so a slash or hash
 * inside it can't split the path. The sign-in link carries the present page as returnTo, and
 * validateReturnToParam decides whether such a value may be followed.
 */
import { PUBLIC_SITE_URL, WEB_APP_URL } from "./config.ts";
import { getRKey, hasValidHandle, parseUri } from "./dataHelpers.ts";

interface ProfileLike {
  did: string;
  handle: string;
}
/** Some answers leave out the creator, whom the record's own address still names. */
interface RecordOfCreator {
  uri: string;
  creator?: ProfileLike | undefined;
}
interface PostLike {
  uri: string;
  author: ProfileLike;
}

/** Colons and at signs stay readable in the address bar. Half a surrogate pair, which can't be encoded, is replaced. */
function encodePathSegment(text: string): string {
  // Encoding comes first, so only colons and at signs that stood in the text are restored. A
  // literal %3A has become %253A by then and isn't touched.
  return encodeURIComponent(text.toWellFormed()).replaceAll("%3A", ":").replaceAll("%40", "@");
}

export const linkToHashtag = (tag: string): string => `/hashtag/${encodePathSegment(tag)}`;

export const linkToProfileByDid = (did: string): string => `/profile/${encodePathSegment(did)}`;
/**
 * The handle takes the DID's place in the same path, so a link stays readable where the handle is
 * valid and still works where it isn't.
 */
export const linkToProfile = (profile: ProfileLike): string =>
  linkToProfileByDid(hasValidHandle(profile) ? profile.handle : profile.did);
export const linkToLabeler = (labeler: { creator: ProfileLike }): string => linkToProfile(labeler.creator);
export const linkToProfileFollowers = (profile: ProfileLike): string => `${linkToProfile(profile)}/followers`;
export const linkToProfileFollowing = (profile: ProfileLike): string => `${linkToProfile(profile)}/following`;
export const linkToProfileKnownFollowers = (profile: ProfileLike): string =>
  `${linkToProfile(profile)}/known-followers`;

export const linkToPost = (post: PostLike): string =>
  `${linkToProfile(post.author)}/post/${encodePathSegment(getRKey(post))}`;
/**
 * With only the address at hand the author is named by its repo part. A part that parseUri leaves
 * undefined becomes an empty segment.
 */
export const linkToPostFromUri = (uri: string): string => {
  const { repo = "", rkey = "" } = parseUri(uri);
  return `${linkToProfileByDid(repo)}/post/${encodePathSegment(rkey)}`;
};
export const linkToPostLikes = (post: PostLike): string => `${linkToPost(post)}/likes`;
export const linkToPostQuotes = (post: PostLike): string => `${linkToPost(post)}/quotes`;
export const linkToPostReposts = (post: PostLike): string => `${linkToPost(post)}/reposts`;

/**
 * Without a creator the link falls back on the repo in the record's address, as linkToListFromUri
 * relies on.
 */
const linkToCreator = ({ uri, creator }: RecordOfCreator): string =>
  creator ? linkToProfile(creator) : linkToProfileByDid(parseUri(uri).repo ?? "");
export const linkToFeed = (feed: RecordOfCreator): string =>
  `${linkToCreator(feed)}/feed/${encodePathSegment(getRKey(feed))}`;
export const linkToList = (list: RecordOfCreator): string =>
  `${linkToCreator(list)}/lists/${encodePathSegment(getRKey(list))}`;
export const linkToListFromUri = (uri: string): string => linkToList({ uri });

/**
 * The query ends in a space, so words typed after it are separate terms. For alice.test it is
 * encoded as from%3A%40alice.test+.
 */
export const linkToSearchPostsByProfile = (profile: ProfileLike): string =>
  `/search?${new URLSearchParams({ q: `from:${hasValidHandle(profile) ? `@${profile.handle}` : profile.did} `, tab: "top" })}`;

/** The network's official web application, where links that leave this client point. */
export const getPermalinkOrigin = (): string => WEB_APP_URL;
/**
 * The paths begin with a slash, so the origin must not end in one.
 */
export const getPermalinkForPost = (post: PostLike): string => WEB_APP_URL + linkToPost(post);
export const getPermalinkForProfile = (profile: ProfileLike): string => WEB_APP_URL + linkToProfile(profile);
export const getPermalinkForFeed = (feed: RecordOfCreator): string => WEB_APP_URL + linkToFeed(feed);
export const getPermalinkForList = (list: RecordOfCreator): string => WEB_APP_URL + linkToList(list);
export const getPermalinkForConvo = (convoId: string): string =>
  `${WEB_APP_URL}/messages/${encodePathSegment(convoId)}`;
export const linkToConvo = (convoId: string): string => `/messages/${encodePathSegment(convoId)}`;
export const linkToGroupChatDetails = (convoId: string): string =>
  `/messages/${encodePathSegment(convoId)}/settings`;

export const linkToPluginSettings = (pluginId: string): string =>
  `/plugin/${encodePathSegment(pluginId)}/settings`;
export const linkToCommunityPlugin = (pluginId: string): string =>
  `/plugins/community/${encodePathSegment(pluginId)}`;
/**
 * Plugin pages belong to PUBLIC_SITE_URL, unlike the other permalinks, which use WEB_APP_URL.
 */
export const getPermalinkForCommunityPlugin = (pluginId: string): string =>
  PUBLIC_SITE_URL + linkToCommunityPlugin(pluginId);

/** The sign-in screen, which leads back to the present page. */
export function linkToLogin({ query = {} }: { query?: Record<string, unknown> } = {}): string {
  const parameters = new URLSearchParams();
  for (const [name, value] of Object.entries(query)) {
    // Only null and undefined are left out; 0, false and an empty string are written as they are.
    if (value !== null && value !== undefined) parameters.append(name, String(value));
  }
  const { pathname, search, hash } = window.location;
  // Comes after the loop, and set replaces, so a returnTo in the query gives way to the present
  // page. From /search?q=a the result is /login?returnTo=%2Fsearch%3Fq%3Da.
  if (pathname !== "/login" && pathname !== "/") parameters.set("returnTo", pathname + search + hash);
  return parameters.size > 0 ? `/login?${parameters}` : "/login";
}

/**
 * The value when it is a path inside the client, else null. Browsers drop tabs and line breaks inside
 * addresses, so a value that holds one could turn into an address of another site.
 */
export function validateReturnToParam(value: unknown): string | null {
  // A repeated parameter may arrive as an array, which is turned down like anything else that
  // isn't a string.
  if (typeof value !== "string" || /[\t\n\r]/.test(value)) return null;
  // Only the character after the first slash is looked at: / and /a//b pass, while //host and
  // /\host give null, as do an empty string and a path without a leading slash.
  return /^\/(?![/\\])/.test(value) ? value : null;
}
