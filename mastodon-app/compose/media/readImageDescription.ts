import { askUntilBack } from "../../core/util/leftPage.ts";

const TAGS = ["Caption/Abstract", "Description", "ImageDescription"] as const;

interface Tag {
  description?: unknown;
}

/** What a picture says about itself, as cameras and archives write it into the file. */
export async function readImageDescription(file: File): Promise<string | undefined> {
  if (!file.type.startsWith("image/")) return undefined;
  try {
    const { load } = await import("exifreader");
    const tags: Partial<Record<string, Tag>> = load(await askUntilBack(() => file.arrayBuffer()));
    for (const name of TAGS) {
      const description = tags[name]?.description;
      if (typeof description === "string" && description) return description.trim() || undefined;
    }
  } catch {
    // Most pictures say nothing.
  }
  return undefined;
}
