/*
 * Draws one relay of the mailbox list with its scope and a button to take it out. The row keeps no
 * state: a choice goes up through a callback together with the address, the editor changes its
 * list, and the new scope comes back down as a prop. Nothing is published from here; that waits
 * for the editor's save.
 */
import { X } from "lucide-react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toRelay } from "../../../services/links.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from "../../../ui/controls/Select.tsx";
import { RelayIcon } from "../../../ui/images/RelayIcon.tsx";
import { SortableRow } from "../../../ui/lists/SortableList.tsx";
import { SecondaryPageLink } from "../../../ui/navigation/SecondaryPageLink.tsx";
import type { MailboxRelay } from "./mailboxRelays.ts";

/**
 * The order here is the order in the menu. Labels are message keys, translated as the row is
 * drawn.
 */
const SCOPES: { scope: MailboxRelay["scope"]; label: string }[] = [
  { scope: "both", label: "R & W" },
  { scope: "read", label: "Read" },
  { scope: "write", label: "Write" },
];

interface MailboxRelayItemProps {
  mailboxRelay: MailboxRelay;
  changeMailboxRelayScope: (url: string, scope: MailboxRelay["scope"]) => void;
  removeMailboxRelay: (url: string) => void;
}

export function MailboxRelayItem(props: MailboxRelayItemProps) {
  const { mailboxRelay, changeMailboxRelayScope, removeMailboxRelay } = props;
  // The address names the row to the sortable list and to both callbacks, so no two relays may
  // share one.
  const { url, scope } = mailboxRelay;
  const t = useMessages();

  function handleScope(value: string) {
    // The select gives a plain string. Looking it up narrows it to a scope that the type allows,
    // and an unknown value changes nothing.
    const chosen = SCOPES.find((option) => option.scope === value);
    if (chosen) changeMailboxRelayScope(url, chosen.scope);
  }
  return (
    <SortableRow id={url} label={url}>
      <SecondaryPageLink to={toRelay(url)} className="relay-row-link">
        <RelayIcon url={url} />
        <span dir="ltr">{url}</span>
      </SecondaryPageLink>
      <Select value={scope} onValueChange={handleScope}>
        <SelectTrigger className="relay-row-scope" aria-label={url}>
          <SelectValue />
        </SelectTrigger>
        <SelectContent align="end">
          {SCOPES.map((option) => (
            <SelectItem key={option.scope} value={option.scope}>
              {t(option.label)}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
      <Button
        variant="ghost"
        size="icon"
        aria-label={`${t("Remove")}: ${url}`}
        onClick={() => removeMailboxRelay(url)}
      >
        <X aria-hidden />
      </Button>
    </SortableRow>
  );
}
