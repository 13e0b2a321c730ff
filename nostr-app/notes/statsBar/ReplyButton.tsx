/*
 * Shows how many replies a note has and whether the user is among those who replied, and opens the
 * editor for a new one after the login check.
 */
import { MessageCircle } from "lucide-react";
import { useComposer } from "../../providers/contexts/ComposerContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFilteredAllReplies } from "../../providers/hooks/useFilteredReplies.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { formatCount } from "../stats/formatCount.ts";
import { useStuff } from "../stats/useStuffStats.ts";
import { StatsButton } from "./StatsButton.tsx";

export function ReplyButton({ stuff }: { stuff: Stuff }) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  // It can be missing. The button is disabled then, and the optional call below covers the same
  // case.
  const { openPostEditor } = useComposer();
  const { stuffKey } = useStuff(stuff);
  // The count and the mark come from one hook, looked up by the key of the thing and not by the
  // object passed in.
  const { replies, hasReplied } = useFilteredAllReplies(stuffKey);
  return (
    <StatsButton
      title={t("Reply")}
      icon={<MessageCircle aria-hidden />}
      count={formatCount(replies.length)}
      isOn={hasReplied}
      disabled={!openPostEditor}
      onClick={() => checkLogin(() => openPostEditor?.({ parentStuff: stuff }))}
    />
  );
}
