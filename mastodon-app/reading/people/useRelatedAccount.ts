import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { writeForCertain } from "../../core/api/writeForCertain.ts";
import type { Relationship } from "../../core/kit/people/relationships.ts";
import { focusDeck } from "../../core/kit/sheets/focusDeck.ts";
import { states } from "../../core/state/states.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { getCurrentAccountID, updateAccount } from "../../core/storage/accounts.ts";
import { listenOnline } from "../../core/util/listenOnline.ts";
import { findRelated, NOBODY, type Related } from "./findRelated.ts";

type Account = mastodon.v1.Account;

export interface RelatedAccount extends Related {
  state: "default" | "loading" | "error";
  /**
   * Runs a change of how the user stands to the account, one at a time. The answer becomes what is known; nothing
   * comes back when the change failed. `work` can run twice.
   */
  change: (
    work: (relationship: Relationship | null) => Promise<Relationship>,
    onFail?: (error: unknown) => void,
  ) => Promise<Relationship | undefined>;
  setRelationship: (relationship: Relationship) => void;
}

export interface KnownRelationship {
  relationship: Relationship;
  currentID: string;
  /** As the user's own server knows it */
  account: Account;
}

/** For every place that shows it */
const setRelationship = (relationship: Relationship) => {
  states.relationships[relationship.id] = relationship;
};

/**
 * How the user stands to an account that was read from any server. Give the component of another account another key.
 * @param onKnown gets each relationship that was asked for.
 */
export function useRelatedAccount(
  info: Account,
  instance: string,
  onKnown: (related: KnownRelationship) => void,
): RelatedAccount {
  const [state, setState] = useState<RelatedAccount["state"]>("loading");
  const [found, setFound] = useState<Related>(NOBODY);
  const newest = useEntry(states.relationships, found.relationship?.id);
  const relationship = newest ?? found.relationship;

  useEffect(() => {
    let isWanted = true;
    let stopListening = () => {};
    async function find() {
      stopListening();
      setState("loading");
      try {
        const related = await findRelated(info, instance);
        if (!isWanted) return;
        const { account, relationship } = related;
        setFound(related);
        setState("default");
        if (account && relationship) onKnown({ relationship, currentID: account.id, account });
      } catch {
        if (!isWanted) return;
        setState("error");
        // What could not be asked is asked again when there is a network.
        stopListening = listenOnline(find);
      }
    }
    void find();
    return () => {
      isWanted = false;
      stopListening();
    };
  }, [info.id, instance]);

  useEffect(() => {
    if (found.isSelf && instance === clientApi().instance && info.id === getCurrentAccountID()) {
      void updateAccount(info);
    }
  }, [found.isSelf, info]);

  return {
    ...found,
    relationship,
    state,
    setRelationship,
    async change(work, onFail = alert) {
      setState("loading");
      try {
        const answer = await writeForCertain(() => work(relationship));
        setRelationship(answer);
        setState("default");
        return answer;
      } catch (error) {
        setState("error");
        onFail(error);
        return undefined;
      } finally {
        // The pressed button rested meanwhile, and the browser takes the focus from such a one.
        if (document.activeElement === document.body) focusDeck();
      }
    },
  };
}
