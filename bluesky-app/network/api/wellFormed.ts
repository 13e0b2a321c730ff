import { isObject } from "../../core/utils.ts";
import type { PreferenceRecord } from "../../core/wire.ts";

type Members = Record<string, unknown>;
type Rule = (item: Members) => boolean;

const isText = (value: unknown): value is string => typeof value === "string";
/** For a member of an item. */
const holds = (value: unknown, rule: Rule): boolean => isObject(value) && rule(value);

const isListOf = (value: unknown, rule: Rule): boolean =>
  Array.isArray(value) && value.every((item) => holds(item, rule));
const isAbsent = (value: unknown): boolean => value === undefined || value === null;

const isListIfAny = (value: unknown): boolean => isAbsent(value) || isListOf(value, () => true);
const hasReadableLabels: Rule = ({ labels }) => isListIfAny(labels);
const isPerson: Rule = (person) => isText(person.did) && hasReadableLabels(person);
const isPost: Rule = (post) =>
  isText(post.uri) &&
  hasReadableLabels(post) &&
  holds(post.author, isPerson) &&
  holds(post.record, ({ text }) => text === undefined || isText(text));
/** A post, or what stands for one that can't be shown. */
const isPostOrNotice: Rule = (item) => (item.notFound || item.blocked ? isText(item.uri) : isPost(item));
/** Of a thread: a post with what surrounds it, or a notice. */
const isNode: Rule = ({ uri, post, replies }) =>
  post === undefined ? isText(uri) : holds(post, isPost) && (isAbsent(replies) || Array.isArray(replies));
const isCreation: Rule = ({ uri, creator }) => isText(uri) && holds(creator, isPerson);
/** What the chat service itself says has no sender, and no text of its own. */
const isMessage: Rule = ({ id, sender, sentAt, reactions, text }) =>
  isText(id) &&
  isText(sentAt) &&
  (sender === undefined ? text === undefined : holds(sender, isPerson)) &&
  (isAbsent(reactions) || isListOf(reactions, (reaction) => holds(reaction.sender, isPerson)));
const hasPerson: Rule = ({ actor }) => holds(actor, isPerson);
const isDraftPost: Rule = ({ embedGallery, embedImages, embedVideos }) =>
  [Object(embedGallery).items, embedImages, embedVideos].every(isListIfAny);

/** What the client can't do without in the lists that hold the things of others. */
const RULES: Record<string, Rule> = {
  feed: ({ post, reply, reason }) =>
    holds(post, isPost) &&
    (isAbsent(reply) ||
      holds(reply, ({ parent, root }) => holds(parent, isPostOrNotice) && holds(root, isPostOrNotice))) &&
    (isAbsent(reason) || holds(reason, ({ by }) => by === undefined || holds(by, isPerson))),
  posts: isPost,
  bookmarks: ({ item }) => holds(item, isPostOrNotice),
  replies: isNode,
  notifications: ({ uri, author, record, reasonSubject }) =>
    isText(uri) &&
    holds(author, isPerson) &&
    isObject(record) &&
    (isAbsent(reasonSubject) || isText(reasonSubject)),
  feeds: isCreation,
  lists: isCreation,
  listsWithMembership: ({ list }) => holds(list, isCreation),
  items: ({ uri, subject }) => isText(uri) && holds(subject, isPerson),
  views: isCreation,
  likes: hasPerson,
  actors: isPerson,
  blocks: isPerson,
  follows: isPerson,
  followers: isPerson,
  members: isPerson,
  mutes: isPerson,
  profiles: isPerson,
  relatedProfiles: isPerson,
  repostedBy: isPerson,
  convos: ({ id, members, lastReaction }) =>
    isText(id) &&
    isListOf(members, isPerson) &&
    (isAbsent(lastReaction) || holds(lastReaction, ({ reaction }) => isObject(reaction))),
  logs: ({ message }) => isAbsent(message) || holds(message, isMessage),
  messages: isMessage,
  // Of replies that the network sets aside; a thread itself is no list.
  thread: ({ uri }) => isText(uri),
  trends: ({ link }) => isText(link),
  joinLinkPreviews: ({ code }) => isText(code),
  drafts: ({ id, draft }) => isText(id) && holds(draft, ({ posts }) => isListOf(posts, isDraftPost)),
};

/** The lists in the account's own records, by type, and what their items can't do without. */
const PREFERENCE_LISTS: Record<string, [name: string, rule: Rule]> = {
  mutedWordsPref: ["items", ({ value, targets }) => isText(value) && Array.isArray(targets)],
  savedFeedsPrefV2: ["items", ({ value }) => isText(value)],
  labelersPref: ["labelers", isPerson],
};

/** Other clients write the account's records too, and the home page's posts wait for them. */
export function readWellFormedPreferences(records: readonly unknown[]): PreferenceRecord[] {
  const isPreference = (record: unknown): record is PreferenceRecord => isObject(record);
  return records.filter(isPreference).map((record) => {
    const list = PREFERENCE_LISTS[String(record.$type).split("#")[1] ?? ""];
    if (!list) return record;
    const [name, rule] = list;
    const items: unknown = Reflect.get(record, name);
    return { ...record, [name]: Array.isArray(items) ? items.filter((item) => holds(item, rule)) : [] };
  });
}

/** Takes malformed items out of an answer, so that one of them doesn't cost the reader its whole list. */
export function dropMalformedItems<Data>(answer: Data): Data {
  if (!isObject(answer)) return answer;
  const members: Members = answer;
  for (const [name, value] of Object.entries(members)) {
    const rule = RULES[name];
    if (rule && Array.isArray(value)) {
      const items = value.filter((item) => isObject(item) && rule(item));
      if (items.length < value.length) {
        console.warn(`Left out ${value.length - items.length} malformed ${name}`);
        members[name] = items;
      }
      if (name === "replies") items.forEach(dropMalformedItems);
    } else if (name === "thread") {
      dropMalformedItems(value);
    } else if (name === "parent") {
      if (holds(value, isNode)) dropMalformedItems(value);
      else delete members.parent;
    }
  }
  return answer;
}
