import type { Index } from "flexsearch";
import type { NostrEvent } from "nostr-tools/core";
import { pubkeyToNpub } from "../../events/userIds.ts";
import { fetchCode } from "../../util/fetchCode.ts";
import { fireAndForget } from "../../util/fireAndForget.ts";
import { afterFirstNotes } from "../../util/firstNotes.ts";
import { readText } from "../../util/readText.ts";
import { runWhenIdle } from "../../util/runWhenIdle.ts";
import { toComparable } from "../../util/typedText.ts";

/** The index keeps every beginning of a word, and a name can be one word of any length. */
const MAX_WORD_LENGTH = 40;

/** Words as they are compared: without accents and dots, and no longer than anybody types. */
function splitWords(text: string): string[] {
  const letters = toComparable(text).normalize("NFKD").replace(/\p{M}/gu, "").replaceAll("ı", "i");
  const words = letters.split(/[\s@]+/).filter((word) => word !== "");
  return words.map((word) => word.slice(0, MAX_WORD_LENGTH));
}

function readNames({ content }: NostrEvent): string {
  let profile: unknown;
  try {
    profile = JSON.parse(content);
  } catch {
    return "";
  }
  return ["display_name", "name", "nip05"]
    .map((member) => readText(profile, member))
    .join(" ")
    .trim();
}

/** Names that are added in one go, so that a page of thousands stays smooth. */
const NAMES_PER_TURN = 200;

/** Finds people by the beginning of any of their names, without asking anybody. */
export function createUserIndex() {
  let loading: Promise<Index> | undefined;
  const namesByPubkey = new Map<string, string>();
  /** Whose names are not in the index yet. The first notes must not wait for the index's code. */
  const waiting = new Set<string>();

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
    for (const pubkey of waiting) {
      waiting.delete(pubkey);
      index.add(pubkey, namesByPubkey.get(pubkey) ?? "");
      count += 1;
      if (count % NAMES_PER_TURN === 0) await new Promise((resolve) => setTimeout(resolve));
    }
    return index;
  }

  return {
    addUsernameToIndex(event: NostrEvent): void {
      const names = readNames(event);
      // To replace names takes the index long, and most profiles come again with the same ones.
      if (!names || names === namesByPubkey.get(event.pubkey)) return;
      namesByPubkey.set(event.pubkey, names);
      if (waiting.size === 0) {
        void afterFirstNotes().then(() => runWhenIdle(() => fireAndForget(addWaiting)));
      }
      waiting.add(event.pubkey);
    },

    async searchNpubsFromLocal(query: string, limit = 100): Promise<string[]> {
      const pubkeys = (await addWaiting()).search(query, limit);
      return pubkeys.flatMap((pubkey) => pubkeyToNpub(String(pubkey)) ?? []);
    },
  };
}
export type UserIndex = ReturnType<typeof createUserIndex>;
