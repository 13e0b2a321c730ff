import { Check, Copy, Link } from "lucide-react";
import { useCopied } from "../../../accounts/forms/useCopied.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toast } from "../../../providers/toast.ts";
import { IS_COMMUNITY_MODE } from "../../../services/constants/urls.ts";
import { toRelayShareUrl } from "../../../services/links.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { SaveRelayDropdown } from "../saving/SaveRelayDropdown.tsx";
import "./RelayInfo.css";

/** Copies a link to the relay's feed or the relay's address, and saves the relay. */
export function RelayShareButtons({ url }: { url: string }) {
  const t = useMessages();
  const link = useCopied();
  const address = useCopied();

  async function handleShare() {
    if (await link.copy(toRelayShareUrl(url))) toast.success(t("Shareable URL copied to clipboard"));
  }
  return (
    <div className="relay-share-buttons">
      <Button variant="ghost" size="titlebar-icon" aria-label={t("Copy share link")} onClick={handleShare}>
        {link.isCopied ? <Check aria-hidden /> : <Link aria-hidden />}
      </Button>
      <Button variant="ghost" size="titlebar-icon" aria-label={t("Copy")} onClick={() => address.copy(url)}>
        {address.isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
      </Button>
      {!IS_COMMUNITY_MODE && <SaveRelayDropdown urls={[url]} bigButton />}
    </div>
  );
}
