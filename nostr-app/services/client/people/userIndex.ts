import type { Index } from "flexsearch";
import type { NostrEvent } from "nostr-tools/core";
import { pubkeyToNpub } from "../../events/userIds.ts";
import { fetchCode } from "../../util/fetchCode.ts";
import { fireAndForget } from "../../util/fireAndForget.ts";
import { afterFirstNotes } from "../../util/firstNotes.ts";
import { readText } from "../../util/readText.ts";
import { runWhenIdle } from "../../util/runWhenIdle.ts";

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

/** Names that are added in one go, so that a page of thousands stays smooth. */
const NAMES_PER_TURN = 200;

/** Finds people by the beginning of any of their names, without asking anybody. */
export function createUserIndex() {
  let loading: Promise<Index> | undefined;
  /** Names that are not in the index yet, by public key. The first notes must not wait for the index's code. */
  const waiting = new Map<string, string>();

  function getIndex(): Promise<Index> {
    loading ??= fetchCode(() => import("flexsearch")).then(
      ({ Index: UserIndex }) => new UserIndex({ tokenize: "forward", encode: splitWords }),
    );
    loading.catch(() => {
      loading = undefined;
    });
    return loading;
  }

  async function addWaiting(): Promise<Index> {
    const index = await getIndex();
    let count = 0;
    // Names that come meanwhile are met on the way.
    for (const [pubkey, names] of waiting) {
      waiting.delete(pubkey);
      index.add(pubkey, names);
      count += 1;
      if (count % NAMES_PER_TURN === 0) await new Promise((resolve) => setTimeout(resolve));
    }
    return index;
  }

  return {
    addUsernameToIndex(event: NostrEvent): void {
      const names = readNames(event);
      if (!names) return;
      if (waiting.size === 0) {
        void afterFirstNotes().then(() => runWhenIdle(() => fireAndForget(addWaiting)));
      }
      waiting.set(event.pubkey, names);
    },

    async searchNpubsFromLocal(query: string, limit = 100): Promise<string[]> {
      const pubkeys = (await addWaiting()).search(query, limit);
      return pubkeys.flatMap((pubkey) => pubkeyToNpub(String(pubkey)) ?? []);
    },
  };
}
export type UserIndex = ReturnType<typeof createUserIndex>;
