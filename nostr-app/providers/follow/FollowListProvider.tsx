import { Contacts } from "nostr-tools/kinds";
import { type ReactNode, useMemo } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { createFollowListDraftEvent } from "../../services/events/listDrafts.ts";
import { getPubkeysFromPTags } from "../../services/events/tags.ts";
import { confirmLate } from "../../services/util/confirmLate.ts";
import { FollowListContext } from "../contexts/FollowListContext.ts";
import { useNostr } from "../contexts/NostrContext.ts";
import { useLatest } from "../hooks/useLatest.ts";
import { changeOwnList } from "../ownListChange.ts";
import { showFailure } from "../showFailure.ts";

/** A follow that comes late is better than a list of hundreds that is lost. */
const PATIENCE_MS = 8000;

type Change = (tags: string[][], isThere: boolean) => Promise<string[][] | undefined>;

const isFollowOf =
  (pubkey: string) =>
  ([name, value]: string[]) =>
    name === "p" && value === pubkey;

const addPubkey =
  (pubkey: string): Change =>
  async (tags, isThere) => {
    if (tags.some(isFollowOf(pubkey))) return undefined;
    if (!isThere && !(await confirmLate(lookupMessage("FollowListNotFoundConfirmation")))) return undefined;
    return [...tags, ["p", pubkey]];
  };

const removePubkey =
  (pubkey: string): Change =>
  async (tags) => {
    const isThis = isFollowOf(pubkey);
    return tags.some(isThis) ? tags.filter((tag) => !isThis(tag)) : undefined;
  };

/** Whom the user follows. */
export function FollowListProvider({ children }: { children: ReactNode }) {
  const nostr = useNostr();
  const getNostr = useLatest(nostr);
  const { pubkey, followListEvent } = nostr;
  const followingSet = useMemo(
    () => new Set(pubkey && followListEvent ? getPubkeysFromPTags(followListEvent.tags) : []),
    [pubkey, followListEvent],
  );

  const actions = useMemo(() => {
    const run = async (whatFailed: string, change: Change) => {
      try {
        const nostr = getNostr();
        await changeOwnList(nostr, {
          kind: Contacts,
          patienceMs: PATIENCE_MS,
          confirmsFirst: true,
          change,
          createDraft: createFollowListDraftEvent,
          update: nostr.updateFollowListEvent,
        });
      } catch (error) {
        showFailure(lookupMessage(whatFailed), error);
      }
    };
    return {
      follow: (pubkey: string) => run("Failed to follow", addPubkey(pubkey)),
      unfollow: (pubkey: string) => run("Failed to unfollow", removePubkey(pubkey)),
    };
  }, [getNostr]);

  const value = useMemo(() => ({ followingSet, ...actions }), [followingSet, actions]);
  return <FollowListContext value={value}>{children}</FollowListContext>;
}
