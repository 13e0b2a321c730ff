export const isMediaFile = ({ type }: File) => /image|video|audio/.test(type);

/** What the clipboard offers first, of all that a post can take. */
export function findPasted({ items }: DataTransfer): File | "text" | undefined {
  for (const item of items) {
    const file = item.kind === "file" ? item.getAsFile() : null;
    if (file && isMediaFile(file)) return file;
    if (item.kind === "string" && item.type === "text/plain") return "text";
  }
  return undefined;
}
