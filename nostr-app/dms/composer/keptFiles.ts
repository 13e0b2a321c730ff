import { unsentFiles } from "../../services/database/unsentFiles.ts";
import { listOf, parseJson, readAsText } from "../../services/settings/formats.ts";
import { tabStore } from "../../services/settings/tabStore.ts";

const getKey = (conversation: string) => `dm-files ${conversation}`;
const readIds = (conversation: string): string[] =>
  listOf(readAsText)(parseJson(tabStore.read(getKey(conversation)))) ?? [];

/** Lets the device keep these files of a message, and no others. What it refuses lives as long as the page. */
export function keepFiles(conversation: string, files: readonly { id: string; file: File }[]): void {
  const keptIds = readIds(conversation);
  const ids = files.map(({ id }) => id);
  if (JSON.stringify(ids) === JSON.stringify(keptIds)) return;
  if (ids.length > 0) tabStore.write(getKey(conversation), JSON.stringify(ids));
  else tabStore.remove(getKey(conversation));
  const changes = [
    ...files.filter(({ id }) => !keptIds.includes(id)).map(({ id, file }) => unsentFiles.put(id, file)),
    ...keptIds.filter((id) => !ids.includes(id)).map((id) => unsentFiles.delete(id)),
  ];
  Promise.all(changes).catch((error: unknown) =>
    console.warn("[storage] files of an unsent message are kept for this page only:", error),
  );
}

/** Those that an earlier page of this tab has left, in their order, without the known ones. */
export async function readKeptFiles(
  conversation: string,
  knownIds: readonly string[],
): Promise<[id: string, file: File][]> {
  const ids = readIds(conversation).filter((id) => !knownIds.includes(id));
  const found = await Promise.all(
    ids.map(async (id): Promise<[string, File] | undefined> => {
      const file = await unsentFiles.get(id);
      return file && [id, file];
    }),
  );
  return found.filter((entry) => entry !== undefined);
}
