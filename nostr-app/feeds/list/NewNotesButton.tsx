import { ArrowUp } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { useIsOverPlayer } from "../../providers/hooks/useIsOverPlayer.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import "./NewNotesButton.css";

const MAX_AVATARS = 3;
const MAX_COUNT = 99;

interface NewNotesButtonProps {
  newEvents?: NostrEvent[];
  onClick: () => void;
}

/** Floats at the end of the view while notes wait above the reader. */
export function NewNotesButton({ newEvents = [], onClick }: NewNotesButtonProps) {
  const t = useMessages();
  const isOverPlayer = useIsOverPlayer();
  if (newEvents.length === 0) return null;
  const authors = [...new Set(newEvents.map(({ pubkey }) => pubkey))].slice(0, MAX_AVATARS);
  return (
    <div className="new-notes" data-over-player={isOverPlayer || undefined}>
      <Button onClick={onClick}>
        <span className="new-notes-authors">
          {authors.map((pubkey) => (
            <SimpleUserAvatar key={pubkey} userId={pubkey} size="small" />
          ))}
        </span>
        {t("Show n new notes", { n: newEvents.length > MAX_COUNT ? `${MAX_COUNT}+` : newEvents.length })}
        <ArrowUp aria-hidden />
      </Button>
    </div>
  );
}
