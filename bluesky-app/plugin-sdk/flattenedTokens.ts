import type { RichTextToken } from "../core/richText/richTextHelpers.ts";

interface Segment {
  token: RichTextToken;
  start: number;
  end: number;
}

function getTokenText(token: RichTextToken): string {
  if (token.type === "text") return token.value ?? "";
  return token.type === "facet" ? (token.text ?? "") : "";
}

/** A post's tokens as one plain text, for matches that reach over several of them. */
export class FlattenedTokens {
  readonly text: string;
  readonly #segments: Segment[] = [];

  constructor(tokens: readonly RichTextToken[]) {
    let text = "";
    for (const token of tokens) {
      const start = text.length;
      text += getTokenText(token);
      this.#segments.push({ token, start, end: text.length });
    }
    this.text = text;
  }

  textFor(start: number, end: number): string {
    return this.text.slice(start, end);
  }

  /** The tokens between two places in `text`. A link or mention that is cut becomes plain text. */
  tokensFor(start: number, end: number): RichTextToken[] {
    return this.#segments.flatMap((segment) => this.#cut(segment, start, end) ?? []);
  }

  #cut({ token, ...segment }: Segment, start: number, end: number): RichTextToken | null {
    if (segment.start === segment.end) {
      // What stands after the last character belongs to the range that ends there: no other holds it.
      const isBeforeEnd = segment.start < end || (segment.start === end && end === this.text.length);
      return start <= segment.start && isBeforeEnd ? token : null;
    }
    const from = Math.max(start, segment.start);
    const to = Math.min(end, segment.end);
    if (from >= to) return null;
    if (from === segment.start && to === segment.end) return token;
    return { type: "text", value: this.text.slice(from, to) };
  }
}

export function flattenForScan(tokens: readonly RichTextToken[]): FlattenedTokens {
  return new FlattenedTokens(tokens);
}
