/** A message of a source catalog, in the format of gettext. */
export interface PoEntry {
  /** The id of a message that has one of its own. */
  context?: string;
  /** The English text. */
  source: string;
  translation: string;
  /** Where the message is shown. */
  references?: string[];
}

const FIELDS = { msgctxt: "context", msgid: "source", msgstr: "translation" } as const;

export function readPo(content: string): PoEntry[] {
  const entries = content.split(/\n\s*\n/).map((block) => {
    const entry: PoEntry = { source: "", translation: "" };
    let field: (typeof FIELDS)[keyof typeof FIELDS] | undefined;
    for (const line of block.split("\n")) {
      const [, keyword, literal] = line.match(/^\s*(msgctxt|msgid|msgstr)?\s*(".*")\s*$/) ?? [];
      if (keyword === "msgctxt" || keyword === "msgid" || keyword === "msgstr") field = FIELDS[keyword];
      // Its escapes are those of JSON.
      if (field && literal) entry[field] = (entry[field] ?? "") + String(JSON.parse(literal));
    }
    return entry;
  });
  // The one without a text is the header.
  return entries.filter(({ source }) => source !== "");
}

export function writePo(language: string, entries: PoEntry[]): string {
  const header = String.raw`msgid ""
msgstr ""
"Language: ${language}\n"
"MIME-Version: 1.0\n"
"Content-Type: text/plain; charset=utf-8\n"
"Content-Transfer-Encoding: 8bit\n"`;
  const blocks = entries.map(({ context, source, translation, references = [] }) =>
    [
      ...references.map((reference) => `#: ${reference}`),
      ...(context ? [`msgctxt ${JSON.stringify(context)}`] : []),
      `msgid ${JSON.stringify(source)}`,
      `msgstr ${JSON.stringify(translation)}`,
    ].join("\n"),
  );
  return `${[header, ...blocks].join("\n\n")}\n`;
}
