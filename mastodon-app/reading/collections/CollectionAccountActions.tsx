/*
 * Offers the one action that fits a member of a collection: removing oneself, following somebody
 * else, or nothing. Both actions go through run, which swaps the button for a loader and reports
 * failures. The relationship is read from the shared states, where following also writes its
 * answer, so the button goes away once the follow is known.
 */
import type { mastodon } from "masto";
import { useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import type { Relationship } from "../../core/kit/people/relationships.ts";
import { tellFailure } from "../../core/kit/toasts/tellFailure.ts";
import { states } from "../../core/state/states.ts";
import { useEntry } from "../../core/state/useEntry.ts";

export interface CollectionAccountActionsProps {
  account: mastodon.v1.Account;
  relationship: Relationship | undefined;
  instance: string;
  isSelf: boolean;
  isCurator: boolean;
  onSelfRemove: () => Promise<void>;
}

export const LeaveNote = () => (
  <>
    {t(
      "The curator won't be able to re-add you to this collection for 24 hours. Block them to prevent them from adding you to any collections.",
    )}
  </>
);

/** What one can do about a member of a collection: follow them, or leave. */
export function CollectionAccountActions(props: CollectionAccountActionsProps) {
  const { account, instance, isSelf, isCurator, onSelfRemove } = props;
  // The prop supplies only the id. The values come from the shared entry, since the prop would
  // still say "not following" after a follow.
  const relationship = useEntry(states.relationships, props.relationship?.id);
  const [isBusy, setBusy] = useState(false);

  // Never rejects on account of the work: a failure is told to the user and swallowed, so the busy
  // state ends either way and the button can return for another try.
  async function run(work: () => PromiseLike<void>) {
    setBusy(true);
    try {
      await work();
    } catch (error) {
      tellFailure(error);
    }
    setBusy(false);
  }
  if (isBusy) return <Loader abrupt />;
  if (isSelf) {
    // The curator gets no way to leave their own collection here.
    if (isCurator) return null;
    return (
      <MenuConfirm
        align="end"
        menuItemClassName="danger"
        confirmLabel={t("Remove me from this collection?")}
        menuFooter={<LeaveNote />}
        onClick={() => void run(onSelfRemove)}
      >
        <button type="button" class="btn plain small danger">
          {t("Remove me…")}
        </button>
      </MenuConfirm>
    );
  }
  // An unknown relationship also shows nothing, so no follow is offered before it is clear that
  // there is none yet. A pending request counts like a follow.
  if (!relationship || relationship.following || relationship.requested) return null;
  return (
    <button
      type="button"
      class="btn small"
      onClick={() =>
        void run(async () => {
          const { accounts } = clientApi({ instance }).masto.v1;
          states.relationships[account.id] = await accounts.$select(account.id).follow();
        })
      }
    >
      <Icon icon="follow" /> {t("Follow")}
    </button>
  );
}
