import type { NostrEvent } from "nostr-tools/core";
import { Contacts } from "nostr-tools/kinds";
import { type ReactNode, useMemo } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { createFollowListDraftEvent } from "../../services/events/listDrafts.ts";
import { getPubkeysFromPTags } from "../../services/events/tags.ts";
import { clientService } from "../../services/singletons.ts";
import { FollowListContext } from "../contexts/FollowListContext.ts";
import { type NostrValue, useNostr } from "../contexts/NostrContext.ts";
import { guardAccount } from "../guardAccount.ts";
import { useLatest } from "../hooks/useLatest.ts";
import { showFailure } from "../showFailure.ts";

/** A follow that comes late is better than a list of hundreds that is lost. */
const PATIENCE_MS = 8000;

/** Gives the list's new tags, or nothing when it is as wanted. */
type Change = (event: NostrEvent | null) => string[][] | undefined;

const isFollowOf =
  (pubkey: string) =>
  ([name, value]: string[]) =>
    name === "p" && value === pubkey;

const addPubkey =
  (pubkey: string): Change =>
  (event) => {
    if (event?.tags.some(isFollowOf(pubkey))) return undefined;
    if (!event && !window.confirm(lookupMessage("FollowListNotFoundConfirmation"))) return undefined;
    return [...(event?.tags ?? []), ["p", pubkey]];
  };

const removePubkey =
  (pubkey: string): Change =>
  (event) => {
    const isThis = isFollowOf(pubkey);
    return event?.tags.some(isThis) ? event.tags.filter((tag) => !isThis(tag)) : undefined;
  };

async function changeFollowList(nostr: NostrValue, change: Change): Promise<void> {
  const { pubkey, followAccount, publish, updateFollowListEvent } = nostr;
  if (!pubkey) return;
  const checkAccount = guardAccount(followAccount);
  await clientService.changeOwnEvent({
    pubkey,
    kind: Contacts,
    patienceMs: PATIENCE_MS,
    confirmsFirst: true,
    async change(event) {
      checkAccount();
      const tags = change(event);
      if (tags) return createFollowListDraftEvent(tags, event?.content);
      // Another device has done it already, and this one doesn't show it yet.
      if (event) await updateFollowListEvent(event);
      return undefined;
    },
    async save(draft) {
      checkAccount();
      await updateFollowListEvent(await publish(draft));
    },
  });
}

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
        await changeFollowList(getNostr(), change);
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
