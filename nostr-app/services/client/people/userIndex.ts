import type { Index } from "flexsearch";
import type { NostrEvent } from "nostr-tools/core";
import { pubkeyToNpub } from "../../events/userIds.ts";
import { readText } from "../../util/readText.ts";

/** Words as they are compared: without accents, and in small letters. */
function splitWords(text: string): string[] {
  const letters = text.normalize("NFKD").replace(/\p{M}/gu, "").toLowerCase();
  return letters.split(/\s+/).filter((word) => word !== "");
}

function readNames({ content }: NostrEvent): string {
  let profile: unknown;
  try {
    profile = JSON.parse(content);
  } catch {
    return "";
  }
  const nameAndDomain = readText(profile, "nip05")?.replaceAll("@", " ");
  return [readText(profile, "display_name"), readText(profile, "name"), nameAndDomain].join(" ").trim();
}

/** Finds people by the beginning of any of their names, without asking anybody. */
export function createUserIndex() {
  let loading: Promise<Index> | undefined;

  /** The first profiles must not wait for the index's code, nor the page for its load. */
  function getIndex(): Promise<Index> {
    loading ??= import("flexsearch").then(
      ({ Index: UserIndex }) => new UserIndex({ tokenize: "forward", encode: splitWords }),
    );
    loading.catch(() => {
      loading = undefined;
    });
    return loading;
  }

  return {
    async addUsernameToIndex(event: NostrEvent): Promise<void> {
      const names = readNames(event);
      if (names) (await getIndex()).add(event.pubkey, names);
    },

    async searchNpubsFromLocal(query: string, limit = 100): Promise<string[]> {
      const pubkeys = (await getIndex()).search(query, limit);
      return pubkeys.flatMap((pubkey) => pubkeyToNpub(String(pubkey)) ?? []);
    },
  };
}
export type UserIndex = ReturnType<typeof createUserIndex>;
