import type { JSONContent } from "@tiptap/core";

/** Stands in the text until the file has an address. */
export const getPlaceholder = (fileName: string) => `[Uploading "${fileName}"...]`;
export const getErrorText = (fileName: string) => `[Error uploading "${fileName}"]`;

/** An upload ends with its editor: a text that is kept must not say for ever that it is still going on. */
export function endPlaceholders(text: string): string {
  return text.replace(/\[Uploading "(.*?)"\.\.\.\]/g, (_, fileName: string) => getErrorText(fileName));
}

/** The same for an editor's document. */
export function endPlaceholdersIn<Content extends JSONContent>(document: Content): Content {
  const { text, content } = document;
  return {
    ...document,
    ...(text !== undefined && { text: endPlaceholders(text) }),
    ...(content && { content: content.map(endPlaceholdersIn) }),
  };
}
