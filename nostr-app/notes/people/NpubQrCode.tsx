import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { pubkeyToNpub } from "../../services/events/userIds.ts";
import { CodeButton } from "./CodeButton.tsx";
import { Nip05 } from "./Nip05.tsx";
import { NpubChip } from "./NpubChip.tsx";
import "./NpubQrCode.css";

/** What somebody beside the user scans to find a person. */
export function NpubQrCode({ pubkey, className }: { pubkey: string; className?: string }) {
  const t = useMessages();
  const npub = pubkeyToNpub(pubkey);
  if (!npub) return null;
  const header = (
    <div className="npub-code-person">
      <SimpleUserAvatar userId={pubkey} size="big" />
      <div>
        <strong className="npub-code-name">
          <SimpleUsername userId={pubkey} />
        </strong>
        <Nip05 pubkey={pubkey} isPlain />
      </div>
    </div>
  );
  return (
    <CodeButton
      title={t("QR code")}
      code={`nostr:${npub}`}
      header={header}
      chip={<NpubChip pubkey={pubkey} />}
      className={className}
    />
  );
}
