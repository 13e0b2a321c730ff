import type { NostrEvent } from "nostr-tools/core";
import { Highlights, LongFormArticle } from "nostr-tools/kinds";
import { AdditionalKind } from "../constants/kinds.ts";
import { parsePoll } from "../events/polls.ts";
import { getFirstTagValue } from "../events/tags.ts";
import { readText } from "../util/readText.ts";
import {
  packTranslationSections,
  restoreSectionNames,
  type TranslationSections,
  unpackTranslationSections,
} from "./translationSections.ts";

type Translate = (text: string) => Promise<string>;

/** Under its name, what the event's own text is in the whole that goes to the service. */
const CONTENT_SECTIONS: Readonly<Record<number, string>> = {
  [Highlights]: "content",
  [LongFormArticle]: "content",
  [AdditionalKind.POLL]: "question",
};

/** Tags that hold texts, by kind. */
const TEXT_TAGS: Readonly<Record<number, readonly string[]>> = {
  [Highlights]: ["comment"],
  [LongFormArticle]: ["title", "summary"],
};

function listSections(event: NostrEvent, contentSection: string): TranslationSections {
  const tagSections = (TEXT_TAGS[event.kind] ?? []).map((name): TranslationSections[number] => [
    name,
    getFirstTagValue(event, name),
  ]);
  const options = event.kind === AdditionalKind.POLL ? (parsePoll(event)?.options ?? []) : [];
  const optionSections = options.map(({ id, label }): TranslationSections[number] => [id, label]);
  const content: TranslationSections[number] = [contentSection, event.content];
  // In the order in which people read them: whoever translates learns first what it is about.
  const isTitled = event.kind === LongFormArticle;
  return isTitled ? [...tagSections, content] : [content, ...tagSections, ...optionSections];
}

/**
 * A copy of an event with its texts translated, or nothing when there is no translation. It keeps the id and signature of
 * the real one, so it is for drawing only: what is stored, quoted or passed on is the event itself.
 */
export async function translateEventTexts(
  event: NostrEvent,
  translate: Translate,
): Promise<NostrEvent | undefined> {
  const contentSection = CONTENT_SECTIONS[event.kind];
  if (!contentSection) {
    const content = await translate(event.content);
    return content ? { ...event, content } : undefined;
  }
  const text = packTranslationSections(listSections(event, contentSection));
  if (!text) return event;
  const sections = unpackTranslationSections(restoreSectionNames(await translate(text), text));
  // Nobody could tell the event as it was from a translation.
  if (Object.keys(sections).length === 0) throw new Error("Translation failed");
  const { [contentSection]: content, ...others } = sections;
  const textTags = TEXT_TAGS[event.kind] ?? [];
  const tags = event.tags.map((tag) => {
    const [name = "", value = "", ...rest] = tag;
    if (textTags.includes(name) && others[name]) return [name, others[name], ...rest];
    const label = event.kind === AdditionalKind.POLL && name === "option" && readText(others, value);
    return label ? [name, value, label] : tag;
  });
  return { ...event, tags, content: content || event.content };
}
