/**
 * Texts with what they are: "title", "content", or the id of a poll's option. No object: there numbers go before words,
 * wherever they were put.
 */
export type TranslationSections = [name: string, text: string | undefined][];

/** One text for the translation service, so that several texts cost one request. */
export function packTranslationSections(sections: TranslationSections): string {
  return sections
    .flatMap(([name, text]) => (text?.trim() ? [`=== ${name} ===\n${text.trim()}\n=== ${name} ===`] : []))
    .join("\n\n");
}

/** However the service has spaced it. */
const NAME_LINE = /^ *=+ .+ =+ *$/gm;

/** Services translate the names of the parts, too. They get the ones back that were sent, by their order. */
export function restoreSectionNames(translated: string, sent: string): string {
  const names = sent.match(NAME_LINE) ?? [];
  if (translated.match(NAME_LINE)?.length !== names.length) return translated;
  let position = 0;
  return translated.replace(NAME_LINE, (line) => names[position++] ?? line);
}

/** Leaves out what the service has not kept in its form. */
export function unpackTranslationSections(text: string): Record<string, string> {
  const blocks = text.matchAll(/=== (.+?) ===\n([\s\S]*?)\n=== \1 ===/g);
  return Object.fromEntries(Array.from(blocks, ([, name = "", body = ""]) => [name.trim(), body.trim()]));
}
