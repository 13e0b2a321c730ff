/**
 * Checks the lists in an answer by the name of the member that holds them, and leaves out the
 * items that fail the rule for that name. The answer is changed in place and handed back; lists
 * without a rule stay as they are. Replies are followed downwards, so the same rule holds at each
 * depth of a thread.
 */
type Members = Record<string, unknown>;
type Rule = (item: Members) => boolean;

const isObject = (value: unknown): value is Members => typeof value === "object" && value !== null;
const isText = (value: unknown): value is string => typeof value === "string";

const isPerson: Rule = ({ did }) => isText(did);
/**
 * A record may lack its text, but a text of another type, such as the number 7, fails the post.
 */
const isPost: Rule = ({ uri, author, record }) =>
  isText(uri) &&
  isObject(author) &&
  isPerson(author) &&
  isObject(record) &&
  (record.text === undefined || isText(record.text));
const isCreation: Rule = ({ uri, creator }) => isText(uri) && isObject(creator) && isPerson(creator);
const hasPerson: Rule = ({ actor }) => isObject(actor) && isPerson(actor);

/** What the client can't do without in the lists that hold the things of others. */
const RULES: Record<string, Rule> = {
  feed: ({ post }) => isObject(post) && isPost(post),
  posts: isPost,
  // Entries without a post, such as those marked `notFound`, are kept; only a post that is there
  // has to be whole.
  replies: ({ post }) => post === undefined || (isObject(post) && isPost(post)),
  notifications: ({ uri, author, record }) =>
    isText(uri) && isObject(author) && isPerson(author) && isObject(record),
  feeds: isCreation,
  lists: isCreation,
  likes: hasPerson,
  actors: isPerson,
  follows: isPerson,
  followers: isPerson,
  profiles: isPerson,
  repostedBy: isPerson,
  convos: ({ id, members }) => isText(id) && Array.isArray(members) && members.every(isObject),
  messages: ({ id }) => isText(id),
};

/** Takes malformed items out of an answer, so that one of them doesn't cost the reader its whole list. */
export function dropMalformedItems<Data>(answer: Data): Data {
  if (!isObject(answer)) return answer;
  const members: Members = answer;
  for (const [name, value] of Object.entries(members)) {
    const rule = RULES[name];
    if (rule && Array.isArray(value)) {
      const items = value.filter((item) => isObject(item) && rule(item));
      // The list is replaced only when something fell out: one good item among six leaves a list
      // of one and warns of 5.
      if (items.length < value.length) {
        console.warn(`Left out ${value.length - items.length} malformed ${name}`);
        members[name] = items;
      }
      // The rule has looked at each reply's post, not at the replies below it. Only the kept items
      // are entered.
      if (name === "replies") items.forEach(dropMalformedItems);
    } else if (name === "thread") {
      dropMalformedItems(value);
    }
  }
  return answer;
}
