import { Save } from "lucide-react";
import { RelayList } from "nostr-tools/kinds";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { changeOwnList } from "../../../providers/ownListChange.ts";
import { showFailure } from "../../../providers/showFailure.ts";
import { toast } from "../../../providers/toast.ts";
import { createDraftEvent } from "../../../services/events/draftEvent.ts";
import { parseRelayList } from "../../../services/events/relayList.ts";
import { buildRTag } from "../../../services/events/tagBuilders.ts";
import { runOnce } from "../../../services/util/singleRuns.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import { applyMailboxChanges, type MailboxRelay, mergeMailboxRelays } from "./mailboxRelays.ts";

const readRelays = (tags: string[][]) => mergeMailboxRelays(parseRelayList({ tags }).originalRelays);

interface SaveMailboxButtonProps {
  /** Under this name it runs. */
  runName: string;
  /** The list before the user changed it. */
  shown: MailboxRelay[];
  mailboxRelays: MailboxRelay[];
  hasChange: boolean;
  /** There is a relay in the field for another one: a press on the button takes it into the list first. */
  isTyping: boolean;
  /** Gets the list that was given to be saved, and what the relays have now. */
  onSaved: (sent: MailboxRelay[], saved: MailboxRelay[]) => void;
}

/** Publishes the user's changes to the relay list, on top of what other devices have changed meanwhile. */
export function SaveMailboxButton(props: SaveMailboxButtonProps) {
  const { runName, shown, mailboxRelays, hasChange, isTyping, onSaved } = props;
  const t = useMessages();
  const nostr = useNostr();
  const isSaving = useIsRunning(runName);

  async function handleSave() {
    if (!hasChange) return;
    try {
      await changeOwnList(nostr, {
        kind: RelayList,
        change: (tags) => [
          ...applyMailboxChanges(readRelays(tags), shown, mailboxRelays).map(({ url, scope }) =>
            buildRTag(url, scope),
          ),
          ...tags.filter(([name]) => name !== "r"),
        ],
        createDraft: (tags) => createDraftEvent(RelayList, tags),
        async update(event) {
          await nostr.updateRelayListEvent(event);
          onSaved(mailboxRelays, readRelays(event.tags));
        },
      });
      toast.success(t("Successfully saved mailbox relays"));
    } catch (error) {
      showFailure(t("Failed to save mailbox relays"), error);
    }
  }
  return (
    <Button
      disabled={!nostr.pubkey || isSaving || !(hasChange || isTyping)}
      aria-busy={isSaving}
      onClick={() => runOnce(runName, handleSave)}
    >
      {isSaving ? <Spinner /> : <Save aria-hidden />}
      {t("Save")}
    </Button>
  );
}
