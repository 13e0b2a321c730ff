import { Document } from "flexsearch";
import { htmlToText } from "../../core/content/htmlToText.ts";
import { wait } from "../../core/util/wait.ts";
import type { YearPost } from "./yearArchive.ts";

/** In the order in which what is found there counts */
const FIELDS = ["content", "spoilerText", "poll", "media", "card"] as const;

type Entry = { id: string } & Record<(typeof FIELDS)[number], string>;

/** The page draws between two slices. */
const SLICE_MS = 12;

function createEntry(entry: YearPost): Entry {
  const { content, spoilerText, poll, mediaAttachments, card } = entry.reblog ?? entry;
  const join = (texts: readonly (string | null | undefined)[] = []) => texts.filter(Boolean).join(" ");
  return {
    id: entry.id,
    content: htmlToText(content),
    spoilerText,
    poll: join(poll?.options.map(({ title }) => title)),
    media: join(mediaAttachments.map(({ description }) => description)),
    card: card ? join([card.title, card.description, card.url]) : "",
  };
}

/** Finds the posts of a year by the beginnings of their words. */
export class YearIndex {
  readonly #posts: ReadonlyMap<string, YearPost>;
  readonly #index = new Document({ document: { id: "id", index: [...FIELDS] }, tokenize: "forward" });

  private constructor(posts: readonly YearPost[]) {
    this.#posts = new Map(posts.map((post) => [post.id, post]));
  }

  /** Takes the posts in little by little; nothing comes when the signal ends it. */
  static async create(posts: readonly YearPost[], signal: AbortSignal): Promise<YearIndex | undefined> {
    const index = new YearIndex(posts);
    let start = performance.now();
    for (const post of posts) {
      index.#index.add(createEntry(post));
      if (performance.now() - start < SLICE_MS) continue;
      await wait(0);
      if (signal.aborted) return undefined;
      start = performance.now();
    }
    return index;
  }

  /** Best matches first: those in the text, then those in what belongs to it */
  search(query: string): readonly YearPost[] {
    const results = this.#index.search(query, { limit: this.#posts.size });
    const ids = new Map<string, readonly unknown[]>(
      results.map(({ field, result }) => [String(field), result]),
    );
    const ordered = new Set(FIELDS.flatMap((field) => ids.get(field) ?? []).map(String));
    return [...ordered].flatMap((id) => this.#posts.get(id) ?? []);
  }
}
