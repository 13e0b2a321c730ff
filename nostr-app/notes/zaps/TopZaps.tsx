import { Zap } from "lucide-react";
import { useState } from "react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { formatAmount } from "../../services/lightning/formatAmount.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { ContentPreviewText } from "../contentPreview/ContentPreviewText.tsx";
import type { StuffZap } from "../stats/stuffStats.ts";
import { useStuff } from "../stats/useStuffStats.ts";
import { useZaps } from "./useZaps.ts";
import { ZapDetailsDialog } from "./ZapDetailsDialog.tsx";
import "../statsBar/TopReactions.css";
import "./TopZaps.css";

const MAX_ZAPS = 10;

interface TopZapsProps {
  stuff: Stuff;
  scrollAreaClassName?: string | undefined;
  contentClassName?: string | undefined;
}

/** The largest zaps of a note, the largest first. */
export function TopZaps({ stuff, scrollAreaClassName, contentClassName }: TopZapsProps) {
  const { event, stuffKey } = useStuff(stuff);
  const zaps = useZaps(stuffKey).slice(0, MAX_ZAPS);
  const [openZap, setOpenZap] = useState<StuffZap>();
  if (!event || zaps.length === 0) return null;
  return (
    <div className={joinClasses("top-list", scrollAreaClassName)}>
      <div className={joinClasses("top-list-content", contentClassName)}>
        {zaps.map((zap) => (
          <button key={zap.pr} type="button" className="chip zap-chip" onClick={() => setOpenZap(zap)}>
            <SimpleUserAvatar userId={zap.pubkey} size="small" />
            <Zap aria-hidden />
            <span>{formatAmount(zap.amount)}</span>
            {zap.comment && <ContentPreviewText content={zap.comment} className="zap-chip-comment" />}
          </button>
        ))}
      </div>
      {openZap && <ZapDetailsDialog open setOpen={() => setOpenZap(undefined)} zap={openZap} />}
    </div>
  );
}
