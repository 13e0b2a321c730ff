import { unsentFiles } from "../../services/database/unsentFiles.ts";
import { listOf, parseJson, readAsText } from "../../services/settings/formats.ts";
import { tabStore } from "../../services/settings/tabStore.ts";

const getKey = (conversation: string) => `dm-files ${conversation}`;
const readIds = (conversation: string): string[] =>
  listOf(readAsText)(parseJson(tabStore.read(getKey(conversation)))) ?? [];

/**
 * Lets the device keep these files of a message, and no longer the others of `idsBefore`. What it refuses lives as long as
 * the page.
 */
export function keepFiles(
  conversation: string,
  files: readonly { id: string; file: File }[],
  idsBefore: readonly string[],
): void {
  const keptIds = readIds(conversation);
  const ownIds = files.map(({ id }) => id);
  const others = keptIds.filter((id) => !ownIds.includes(id) && !idsBefore.includes(id));
  const ids = [...others, ...ownIds];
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
  knownIds: ReadonlySet<string>,
): Promise<[id: string, file: File][]> {
  const ids = readIds(conversation).filter((id) => !knownIds.has(id));
  const found = await Promise.all(
    ids.map(async (id): Promise<[string, File] | undefined> => {
      const file = await unsentFiles.get(id);
      return file && [id, file];
    }),
  );
  return found.filter((entry) => entry !== undefined);
}
