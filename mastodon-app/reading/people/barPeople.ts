import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { isMissing } from "../../core/api/isMissing.ts";
import { t } from "../../core/i18n/t.ts";
import type { Relationship } from "../../core/kit/people/relationships.ts";
import { barPerson, unbarPerson } from "../../core/state/barredPeople.ts";

/** Servers that can't take a follower away */
const withoutRemoval = new Set<string>();

export const canRemoveFollowers = (): boolean => !withoutRemoval.has(clientApi().instance);

/** What keeps somebody away from the user, or lets them in again. Each gives how the user stands to them afterwards. */
export function createBarring(account: mastodon.v1.Account, relationship: Relationship) {
  const { masto, instance } = clientApi();
  const requests = masto.v1.accounts.$select(account.id);
  return {
    /** "Not found" is said of somebody who has gone, and by servers that have no such request. */
    async removeFollower(): Promise<Relationship> {
      try {
        await requests.removeFromFollowers();
        return { ...relationship, followedBy: false };
      } catch (error) {
        if (!isMissing(error)) throw error;
        const [newest] = await masto.v1.accounts.relationships.fetch({ id: [account.id] });
        if (!newest?.followedBy) return newest ?? { ...relationship, followedBy: false };
        withoutRemoval.add(instance);
        throw new Error(t("Your server can't do this."));
      }
    },
    async mute(duration: number): Promise<Relationship> {
      const answer = await requests.mute({ duration });
      barPerson(account, "muted_account", duration);
      return answer;
    },
    async unmute(): Promise<Relationship> {
      const answer = await requests.unmute();
      unbarPerson(account);
      return answer;
    },
    async block(): Promise<Relationship> {
      const answer = await requests.block();
      barPerson(account);
      return answer;
    },
    async unblock(): Promise<Relationship> {
      const answer = await requests.unblock();
      unbarPerson(account);
      return answer;
    },
  };
}
