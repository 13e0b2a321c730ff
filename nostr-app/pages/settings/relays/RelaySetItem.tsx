/*
 * Shows one relay set as a sortable row with its name, a toggle with the relay count, an options
 * menu and, when open, an editor for its relays. Which row is renamed or open comes from the
 * shared settings context, so the row compares its own id with the ids there and keeps no flags
 * itself. Edits go out through updateRelaySet as a copy of the set with one property replaced. The
 * typed name stays in the name field until it is saved.
 */
import { Check, Folder } from "lucide-react";
import { useRef, useState } from "react";
import { RelayCountToggle } from "../../../feeds/switcher/RelaySetCard.tsx";
import { useFavoriteRelays } from "../../../providers/contexts/FavoriteRelaysContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { RelaySet } from "../../../services/relays/relaySet.ts";
import { isComposing } from "../../../services/util/isComposing.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Input } from "../../../ui/controls/TextFields.tsx";
import { SortableRow } from "../../../ui/lists/SortableList.tsx";
import { RelaySetOptions } from "./RelaySetOptions.tsx";
import { useRelaySetsSettingComponent } from "./RelaySetsSettingComponentProvider.tsx";
import { RelayUrlsEditor } from "./RelayUrlsEditor.tsx";

interface RelaySetProps {
  relaySet: RelaySet;
}

export function RelaySetItem({ relaySet }: RelaySetProps) {
  const { expandedRelaySetId } = useRelaySetsSettingComponent();
  const { id, name } = relaySet;
  return (
    <SortableRow id={id} label={name} className="relay-row relay-set-row">
      <Folder className="relay-set-icon" aria-hidden />
      <RelaySetName relaySet={relaySet} />
      <RelaySetExpandToggle relaySet={relaySet} />
      <RelaySetOptions relaySet={relaySet} />
      {expandedRelaySetId === id && <RelaySetRelayEditor relaySet={relaySet} />}
    </SortableRow>
  );
}

/**
 * Swapping the text for the field mounts a fresh field for each renaming, which is why its
 * starting name and its done mark need no reset.
 */
function RelaySetName({ relaySet }: RelaySetProps) {
  const { renamingRelaySetId } = useRelaySetsSettingComponent();
  if (renamingRelaySetId === relaySet.id) return <RelaySetNameField relaySet={relaySet} />;
  return (
    <strong className="relay-set-title" dir="auto">
      {relaySet.name}
    </strong>
  );
}

function RelaySetExpandToggle({ relaySet: { id, relayUrls } }: RelaySetProps) {
  const t = useMessages();
  // The context holds a single id, so opening this set closes whichever was open, and closing it
  // writes null.
  const { expandedRelaySetId, setExpandedRelaySetId } = useRelaySetsSettingComponent();
  return (
    <RelayCountToggle
      label={t("n relays", { n: relayUrls.length })}
      expand={expandedRelaySetId === id}
      onExpandChange={(isAskedOpen) => setExpandedRelaySetId(isAskedOpen ? id : null)}
    />
  );
}

/**
 * Spreading the set first keeps its id, name and other properties. The result of updateRelaySet is
 * returned to the editor, whose onChange may report whether the change was saved.
 */
function RelaySetRelayEditor({ relaySet }: RelaySetProps) {
  const { updateRelaySet } = useFavoriteRelays();
  return (
    <div className="relay-set-relays">
      <RelayUrlsEditor
        urls={relaySet.relayUrls}
        onChange={(relayUrls) => updateRelaySet({ ...relaySet, relayUrls })}
      />
    </div>
  );
}

/** Enter, the button and leaving the field all save the name. */
function RelaySetNameField({ relaySet }: RelaySetProps) {
  const t = useMessages();
  const { updateRelaySet } = useFavoriteRelays();
  const { setRenamingRelaySetId } = useRelaySetsSettingComponent();
  // A draft of its own, so typing changes nothing in the stored set before handleSave runs.
  const [name, setName] = useState(relaySet.name);
  // The field is left once more when it goes away.
  const isDone = useRef(false);

  // Enter, for example, runs this once, the field goes away, and the blur that may follow stops at
  // the first line. An Enter that merely confirms text in an input method doesn't get here,
  // because the key handler tests for composing.
  function handleSave() {
    if (isDone.current) return;
    // Set before the state changes, so that a blur caused by them already finds it. A ref is seen
    // at once, while a state value would wait for the next render.
    isDone.current = true;
    setRenamingRelaySetId(null);
    // An unchanged name ends the renaming without an update.
    if (name !== relaySet.name) void updateRelaySet({ ...relaySet, name });
  }
  return (
    <span className="relay-set-title relay-set-naming">
      <Input
        value={name}
        aria-label={t("Relay set name")}
        dir="auto"
        autoFocus
        onChange={({ target }) => setName(target.value)}
        onBlur={handleSave}
        onKeyDown={(event) => event.key === "Enter" && !isComposing(event.nativeEvent) && handleSave()}
      />
      <Button variant="ghost" size="icon" aria-label={t("Save")} onClick={handleSave}>
        <Check aria-hidden />
      </Button>
    </span>
  );
}
