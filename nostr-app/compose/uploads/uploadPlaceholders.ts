import type { JSONContent } from "@tiptap/core";

/** Stands in the text until the file has an address. */
export const getPlaceholder = (fileName: string) => `[Uploading "${fileName}"...]`;
export const getErrorText = (fileName: string) => `[Error uploading "${fileName}"]`;

/** What a text says of a file that is not in it, if anything. */
export const findErrorText = (text: string): string | undefined =>
  /\[Error uploading ".*?"\]/.exec(text)?.[0];

/** By which an upload is found in the text: browsers call every pasted picture "image.png". */
export function claimName(takenNames: Set<string>, fileName: string): string {
  let name = fileName;
  for (let count = 2; takenNames.has(name); count++) name = `${fileName} (${count})`;
  takenNames.add(name);
  return name;
}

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
