import { useState } from "react";
import { Callout } from "../../../accounts/custody/Callout.tsx";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { useUnsavedForm } from "../../../providers/hooks/useUnsavedForm.ts";
import type { RelayList } from "../../../services/events/relayList.ts";
import { normalizeUrl } from "../../../services/util/url.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { SortableList } from "../../../ui/lists/SortableList.tsx";
import { UnsavedNotice } from "../../../ui/UnsavedNotice.tsx";
import { AddField } from "./AddField.tsx";
import { MailboxRelayItem } from "./MailboxRelayItem.tsx";
import {
  applyMailboxChanges,
  hasSameRelays,
  type MailboxRelay,
  mergeMailboxRelays,
  readMailboxEditing,
  startEditing,
} from "./mailboxRelays.ts";
import { SaveMailboxButton } from "./SaveMailboxButton.tsx";
import "./relaySettings.css";

/** Where the user's notes go, and where others send what is meant for the user. */
export function MailboxSettings() {
  const t = useMessages();
  const { pubkey, relayList, areListsKnown, checkLogin } = useNostr();
  if (!pubkey) {
    return (
      <Button size="lg" className="relay-settings-login" onClick={() => void checkLogin()}>
        {t("Login to set")}
      </Button>
    );
  }
  if (!relayList) return <p className="relay-settings-loading">{t("loading...")}</p>;
  const isUnknown = relayList.originalRelays.length === 0 && !areListsKnown;
  return (
    <>
      {isUnknown && <p className="relay-settings-loading">{t("No relay answered")}</p>}
      <MailboxEditor key={pubkey} pubkey={pubkey} relayList={relayList} />
    </>
  );
}

function MailboxEditor({ pubkey, relayList }: { pubkey: string; relayList: RelayList }) {
  const t = useMessages();
  const latest = mergeMailboxRelays(relayList.originalRelays);
  const unsaved = useUnsavedForm(`mailbox ${pubkey}`, readMailboxEditing, () => startEditing(latest));
  const { shown, relays } = unsaved.form;
  const [isTyping, setIsTyping] = useState(false);
  const runName = `save mailbox ${pubkey}`;
  const isSaving = useIsRunning(runName);
  const hasChange = !hasSameRelays(shown, relays);
  // Whoever leaves while the list is being saved comes back to it as it is wanted.
  const isAsWanted = !hasChange || hasSameRelays(relays, latest);
  // A newer list never takes away what the user is about to change. The one that is being saved may hold what was taken
  // out since: `handleSaved` sees to that.
  if (!isSaving && isAsWanted && !hasSameRelays(shown, latest)) unsaved.change(() => startEditing(latest));

  const setRelays = (change: (relays: MailboxRelay[]) => MailboxRelay[]) =>
    unsaved.change((editing) => ({ ...editing, relays: change(editing.relays) }));

  /** What was changed while the list was being saved is still to be saved. */
  function handleSaved(sent: MailboxRelay[], saved: MailboxRelay[]) {
    unsaved.change((editing) => ({ shown: saved, relays: applyMailboxChanges(saved, sent, editing.relays) }));
  }
  return (
    <div className="relay-settings">
      <div className="relay-settings-help">
        <p>{t("read relays description")}</p>
        <p>{t("write relays description")}</p>
        <p>{t("read & write relays notice")}</p>
      </div>
      <SaveMailboxButton
        runName={runName}
        shown={shown}
        mailboxRelays={relays}
        hasChange={hasChange}
        isTyping={isTyping}
        onSaved={handleSaved}
      />
      {/* Whoever presses the button with one relay too many in the field would miss it if this came above. */}
      <TooManyRelaysAlert relays={relays} />
      <SortableList
        items={relays.map((relay) => ({ id: relay.url, relay }))}
        onReorder={(items) => setRelays(() => items.map(({ relay }) => relay))}
        dragDistance={8}
      >
        {({ relay }) => (
          <MailboxRelayItem
            key={relay.url}
            mailboxRelay={relay}
            changeMailboxRelayScope={(url, scope) =>
              setRelays((list) => list.map((entry) => (entry.url === url ? { url, scope } : entry)))
            }
            removeMailboxRelay={(url) => setRelays((list) => list.filter((entry) => entry.url !== url))}
          />
        )}
      </SortableList>
      <AddMailboxRelayInput
        mailboxRelays={relays}
        saveNewMailboxRelay={(relay) => setRelays((list) => [...list, relay])}
        onTextChange={(text) => setIsTyping(text !== "")}
      />
      {/* The button to save stands above a list that can be long, and others of this page are saved at once. */}
      {hasChange && <UnsavedNotice onDiscard={() => unsaved.settle(startEditing(latest))} />}
    </div>
  );
}

interface AddMailboxRelayInputProps {
  mailboxRelays: MailboxRelay[];
  saveNewMailboxRelay: (relay: MailboxRelay) => void;
  onTextChange: (text: string) => void;
}

function AddMailboxRelayInput(props: AddMailboxRelayInputProps) {
  const { mailboxRelays, saveNewMailboxRelay, onTextChange } = props;
  const t = useMessages();
  function check(text: string): string | undefined {
    const url = normalizeUrl(text);
    if (!url) return t("Invalid relay URL");
    return mailboxRelays.some((relay) => relay.url === url) ? t("Relay already exists") : undefined;
  }
  function handleAdd(text: string): undefined {
    saveNewMailboxRelay({ url: normalizeUrl(text), scope: "both" });
  }
  return (
    <AddField
      placeholder={t("Add a new relay")}
      check={check}
      onAdd={handleAdd}
      addsOnLeaving
      onTextChange={onTextChange}
    />
  );
}

const MAX_RELAYS = 4;

/** A long list makes everybody's client ask more relays than it need. */
function TooManyRelaysAlert({ relays }: { relays: MailboxRelay[] }) {
  const t = useMessages();
  const readCount = relays.filter(({ scope }) => scope !== "write").length;
  const writeCount = relays.filter(({ scope }) => scope !== "read").length;
  if (readCount > MAX_RELAYS) {
    return (
      <Callout
        variant="alert"
        title={t("Too many read relays")}
        content={t(
          "You have {{count}} read relays. Most clients only use 2-4 relays, setting more is unnecessary.",
          { count: readCount },
        )}
      />
    );
  }
  if (writeCount <= MAX_RELAYS) return null;
  return (
    <Callout
      variant="alert"
      title={t("Too many write relays")}
      content={t(
        "You have {{count}} write relays. Most clients only use 2-4 relays, setting more is unnecessary.",
        { count: writeCount },
      )}
    />
  );
}
