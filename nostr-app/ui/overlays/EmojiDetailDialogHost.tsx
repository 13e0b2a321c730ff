import { useAtom } from "jotai";
import { type ReactNode, useState } from "react";
import { emojiDetailAtom } from "../../providers/contexts/emojiDetailAtom.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { ResponsiveDialog } from "./ResponsiveDialog.tsx";

/** Shows the details of the custom emoji that `emojiDetailAtom` holds. Mounted once, with what draws them. */
export function EmojiDetailDialogHost({ children }: { children: (emoji: EmojiInfo) => ReactNode }) {
  const [emoji, setEmoji] = useAtom(emojiDetailAtom);
  // Stays in the dialog while that moves off the screen.
  const [shownEmoji, setShownEmoji] = useState(emoji);
  if (emoji && emoji !== shownEmoji) setShownEmoji(emoji);
  return (
    <ResponsiveDialog
      open={emoji !== null}
      onOpenChange={(isOpen) => !isOpen && setEmoji(null)}
      title={shownEmoji ? `:${shownEmoji.shortcode}:` : undefined}
    >
      {shownEmoji && children(shownEmoji)}
    </ResponsiveDialog>
  );
}
