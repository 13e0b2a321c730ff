import { ExternalLink as LinkIcon } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { type ComponentProps, type MouseEvent, useState } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { copyText } from "../../providers/copyText.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { getNoteBech32Id } from "../../services/events/bech32Ids.ts";
import { getDTagValue } from "../../services/events/tags.ts";
import { toGroupChat } from "../../services/links.ts";
import { clientService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { leadIntoPanel } from "../../ui/navigation/pageFocus.ts";
import { Dialog, DialogContent, DialogTitle } from "../../ui/overlays/Dialog.tsx";
import { Drawer, DrawerContent } from "../../ui/overlays/Drawer.tsx";
import { getOutsideClients, readAddressCode } from "./outsideClients.ts";
import "./ClientSelect.css";

interface ClientSelectProps extends Omit<ComponentProps<typeof Button>, "onClick" | "children"> {
  event?: NostrEvent;
  /** The code under which the event was looked for. */
  originalNoteId?: string;
}

/** A press may bubble through the page's tree from a panel that stands elsewhere. */
const keepFromCard = (event: MouseEvent) => event.stopPropagation();

/** Opens an event in other web clients. */
export function ClientSelect({ event, originalNoteId, ...props }: ClientSelectProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const [isOpen, setIsOpen] = useState(false);
  const code = originalNoteId ?? (event && getNoteBech32Id(event));
  if (!code) return null;

  const title = t("Open in another client");
  const panel = isOpen && <ClientList event={event} code={code} onClose={() => setIsOpen(false)} />;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only keeps presses from the card around it
    <div className="client-select" onClick={keepFromCard}>
      <Button variant="outline" {...props} onClick={() => setIsOpen(true)}>
        <LinkIcon aria-hidden />
        {title}
      </Button>
      {isSmallScreen ? (
        <Drawer open={isOpen} onOpenChange={setIsOpen}>
          <DrawerContent title={title}>{panel}</DrawerContent>
        </Drawer>
      ) : (
        <Dialog open={isOpen} onOpenChange={setIsOpen}>
          <DialogContent onOpenAutoFocus={leadIntoPanel}>
            <DialogTitle>{title}</DialogTitle>
            {panel}
          </DialogContent>
        </Dialog>
      )}
    </div>
  );
}

interface ClientListProps {
  event: NostrEvent | undefined;
  code: string;
  onClose: () => void;
}

function ClientList({ event, code, onClose }: ClientListProps) {
  const t = useMessages();
  const address = readAddressCode(code);
  const kind = event?.kind ?? address?.kind;

  function getLinks() {
    if (kind !== AdditionalKind.GROUP_METADATA)
      return getOutsideClients(kind).map((client) => ({ label: client.label, url: client.address + code }));
    const relay = address?.relays?.[0] ?? (event ? clientService.getEventHint(event.id) : "");
    const groupId = event ? getDTagValue(event) : (address?.identifier ?? "");
    return [{ label: "Chachi Chat", url: toGroupChat(relay, groupId) }];
  }

  return (
    <div className="client-list">
      {getLinks().map(({ label, url }) => (
        <Button key={label} asChild variant="ghost">
          <a href={url} target="_blank" rel="noreferrer noopener" onClick={onClose}>
            {label}
          </a>
        </Button>
      ))}
      <hr />
      <Button
        variant="ghost"
        onClick={() => {
          copyText(code);
          onClose();
        }}
      >
        {t("Copy event ID")}
      </Button>
    </div>
  );
}
