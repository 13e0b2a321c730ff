import type {
  BlockedQuote,
  ChatMessage,
  EmptyPost,
  Post,
  PostView,
  Profile,
  QuotedRecord,
  QuotedRecordView,
} from "../wire.ts";
import type { PostLike } from "./posts.ts";
import { updateNested } from "./updateNested.ts";

const BLOCKED_QUOTE_TYPE = "app.bsky.embed.record#viewBlocked";

type Embed = NonNullable<PostView["embed"]>;
interface EmbedHolder {
  embed?: Embed;
  /** A quoted record carries its embeds as a list. */
  embeds?: Embed[];
}

function getEmbed(post: PostLike | ChatMessage): Embed | undefined {
  const { embeds, embed }: EmbedHolder = post as EmbedHolder;
  return embeds ? embeds[0] : embed;
}

function getQuoteFromEmbed(embed: Embed | undefined): QuotedRecord | null {
  if (embed?.$type === "app.bsky.embed.record#view") return embed.record ?? null;
  if (embed?.$type === "app.bsky.embed.recordWithMedia#view") return embed.record?.record ?? null;
  return null;
}

/** What a post, or a quoted post, quotes: a record view of any kind. */
export function getQuotedPost(post: PostLike): QuotedRecord | null {
  return getQuoteFromEmbed(getEmbed(post));
}

export function getBlockedQuote(post: PostLike): BlockedQuote | null {
  const quote = getQuotedPost(post);
  return quote?.$type === BLOCKED_QUOTE_TYPE ? quote : null;
}

/** Whether the user's mutes hide the quoted post; null when nothing is quoted. */
export function getMutedQuote(post: PostLike): boolean | null {
  const quote = getQuotedPost(post);
  if (!quote) return null;
  const { author, hasMutedWord } = quote as Partial<QuotedRecordView>;
  return Boolean(author?.viewer?.muted || hasMutedWord);
}

/** The quoted post as if it had been loaded by itself. */
export function embedViewRecordToPostView(viewRecord: QuotedRecordView): PostView {
  const { uri, cid, author, labels, likeCount, replyCount, repostCount, quoteCount, indexedAt } = viewRecord;
  const embed = viewRecord.embeds?.[0];
  return {
    uri,
    cid,
    author,
    labels,
    likeCount,
    replyCount,
    repostCount,
    quoteCount,
    indexedAt,
    // Quoted posts are the only records that the app view sends as this kind of view.
    record: viewRecord.value as PostView["record"],
    ...(embed ? { embed } : {}),
  };
}

function withoutEmbeds(quote: QuotedRecord): QuotedRecord {
  if (quote.$type !== "app.bsky.embed.record#viewRecord" || !quote.embeds) return quote;
  const { embeds: _, ...rest } = quote;
  return rest;
}

/** The post as the app view sends it in a quote: what it quotes itself comes without embeds, or the chain had no end. */
export function createEmbedFromPost(post: PostView): QuotedRecordView & { $type: string } {
  const { uri, cid, author, labels, likeCount, replyCount, repostCount, quoteCount, indexedAt } = post;
  const { embed } = transformQuote(post, withoutEmbeds);
  return {
    $type: "app.bsky.embed.record#viewRecord",
    uri,
    cid,
    author: { ...author },
    value: { ...post.record },
    labels,
    likeCount,
    replyCount,
    repostCount,
    quoteCount,
    indexedAt,
    ...(embed ? { embeds: [embed] } : {}),
  };
}

/** Whatever can quote something. */
export type QuotingPost = Post | QuotedRecord | ChatMessage;

/** The post with its quoted record replaced; the very same post when `updater` changes nothing. */
export function transformQuote<T extends QuotingPost>(
  post: T,
  updater: (quote: QuotedRecord) => QuotedRecord,
): T {
  const embed = getEmbed(post);
  const quote = getQuoteFromEmbed(embed);
  if (!embed || !quote) return post;
  const updated = updater(quote);
  if (updated === quote) return post;
  const rebuilt =
    embed.$type === "app.bsky.embed.recordWithMedia#view"
      ? { ...embed, record: { ...embed.record, record: updated } }
      : { ...embed, record: updated };
  const { embeds } = post as EmbedHolder;
  return embeds ? { ...post, embeds: [rebuilt, ...embeds.slice(1)] } : { ...post, embed: rebuilt };
}

/** Applies `transform` to the quoted record, then to the record that it quotes in turn. */
export function transformNestedQuotes<T extends QuotingPost>(
  post: T,
  transform: (quote: QuotedRecord) => QuotedRecord,
): T {
  return transformQuote(post, (quote) => transformQuote(transform(quote), transform));
}

type Account = Pick<Profile, "did" | "viewer">;

/** Changes what a post says of its author and of those whom it quotes; the very same post when nothing changes. */
export function updateAuthors<T extends Post>(
  post: T,
  update: <Author extends Account>(author: Author) => Author,
): T {
  const updateAuthor = <View extends QuotingPost>(view: View): View => {
    const before: Account | undefined = "author" in view ? view.author : undefined;
    const author = before && update(before);
    return author === before ? view : { ...view, author };
  };
  return updateAuthor(
    transformNestedQuotes(post, (quote) =>
      quote.$type === "app.bsky.embed.record#viewRecord" ? updateAuthor(quote) : quote,
    ),
  );
}

function isBlockedQuoteOf(value: unknown, uri: string): boolean {
  if (typeof value !== "object" || value === null) return false;
  const { $type, uri: ownUri } = value as { $type?: unknown; uri?: unknown };
  return $type === BLOCKED_QUOTE_TYPE && ownUri === uri;
}

export function replaceBlockedQuote<T extends QuotingPost>(
  post: T,
  fullQuote: QuotedRecordView | EmptyPost,
): T {
  return updateNested(post, (value) => (isBlockedQuoteOf(value, fullQuote.uri) ? fullQuote : value));
}

export function markBlockedQuoteNotFound<T extends QuotingPost>(post: T, uri: string): T {
  return updateNested(post, (value) =>
    isBlockedQuoteOf(value, uri)
      ? { ...Object(value), $type: "app.bsky.embed.record#viewNotFound", uri }
      : value,
  );
}
