export const isMediaFile = ({ type }: File) => /image|video|audio/.test(type);

/**
 * Whether somebody has copied words, though files come along: office programs put a picture of the text beside it. With a
 * copied file comes its name, and with a copied picture perhaps its address, but no words that are formatted.
 */
export function holdsWords(data: DataTransfer): boolean {
  const formatted = new DOMParser().parseFromString(data.getData("text/html"), "text/html");
  return data.getData("text/plain") !== "" && formatted.body.textContent.trim() !== "";
}

/** What a post can take of the clipboard. */
export function findPasted(data: DataTransfer): File | "text" | undefined {
  const file = [...data.files].find(isMediaFile);
  if (file && !holdsWords(data)) return file;
  return data.types.includes("text/plain") ? "text" : undefined;
}
