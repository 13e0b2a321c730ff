import { Zap } from "lucide-react";
import { useState } from "react";
import { useZapping } from "../../notes/zaps/useZapping.ts";
import { ZapDialog } from "../../notes/zaps/ZapDialog.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Spinner } from "../../ui/Spinner.tsx";

/** Sends money to somebody as a person. */
export function ProfileZapButton({ pubkey }: { pubkey: string }) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const { isZapping } = useZapping(pubkey);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Button
        variant="secondary"
        size="icon"
        className="profile-round-button profile-zap"
        title={t("Zap")}
        aria-label={t("Zap")}
        aria-busy={isZapping}
        disabled={isZapping}
        onClick={() => checkLogin(() => setIsOpen(true))}
      >
        {isZapping ? <Spinner /> : <Zap aria-hidden />}
      </Button>
      {isOpen && <ZapDialog open setOpen={setIsOpen} pubkey={pubkey} />}
    </>
  );
}
