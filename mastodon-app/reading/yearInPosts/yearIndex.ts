import { Document } from "flexsearch";
import { htmlToText } from "../../core/content/htmlToText.ts";
import { wait } from "../../core/util/wait.ts";
import type { YearPost } from "./yearArchive.ts";

/** In the order in which what is found there counts */
const FIELDS = ["content", "spoilerText", "poll", "media", "card"] as const;

/** The number is the post's place in the year. */
type Entry = { id: number } & Record<(typeof FIELDS)[number], string>;

/** The page draws between two slices. */
const SLICE_MS = 12;

const segmenter = "Segmenter" in Intl ? new Intl.Segmenter(undefined, { granularity: "word" }) : undefined;

/** Japanese, Chinese and Thai are written without spaces. */
function separateWords(text: string): string {
  // The index takes a mark that stands by itself for the end of a word, and every "I" for the capital of an "i".
  const letters = text.normalize().replaceAll("ı", "i");
  if (!segmenter) return letters;
  return Array.from(segmenter.segment(letters), ({ segment }) => segment).join(" ");
}

function createEntry(entry: YearPost, id: number): Entry {
  const { content, spoilerText, poll, mediaAttachments, card } = entry.reblog ?? entry;
  const join = (texts: readonly (string | null | undefined)[] = []) => texts.filter(Boolean).join(" ");
  return {
    id,
    content: htmlToText(content),
    spoilerText,
    poll: join(poll?.options.map(({ title }) => title)),
    media: join(mediaAttachments?.map(({ description }) => description)),
    card: card ? join([card.title, card.description, card.url]) : "",
  };
}

/** Finds the posts of a year by the beginnings of their words. */
export class YearIndex {
  readonly #posts: readonly YearPost[];
  readonly #index = new Document({
    document: { id: "id", index: [...FIELDS] },
    tokenize: "forward",
    encoder: { prepare: separateWords },
  });

  private constructor(posts: readonly YearPost[]) {
    this.#posts = posts;
  }

  /** Takes the posts in little by little; nothing comes when the signal ends it. */
  static async create(posts: readonly YearPost[], signal: AbortSignal): Promise<YearIndex | undefined> {
    const index = new YearIndex(posts);
    let start = performance.now();
    for (const [id, post] of posts.entries()) {
      index.#index.add(createEntry(post, id));
      if (performance.now() - start < SLICE_MS) continue;
      await wait(0);
      if (signal.aborted) return undefined;
      start = performance.now();
    }
    return index;
  }

  /** Best matches first: those in the text, then those in what belongs to it */
  search(query: string): readonly YearPost[] {
    const results = this.#index.search(query, { limit: this.#posts.length });
    const found = new Set(
      FIELDS.flatMap((field) => results.find((one) => one.field === field)?.result ?? []),
    );
    return [...found].flatMap((id) => this.#posts[Number(id)] ?? []);
  }
}
