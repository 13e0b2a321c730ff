/*
 * Draws the row of buttons at the bottom of the screen: four pages with the post button in the
 * middle. The destinations, their active state, unread marks and press handlers come from
 * useNavigationEntries, so this bar and the sidebar share one set of rules. Both kinds of button
 * pass through BottomNavigationButton, which holds the common markup.
 */
import { CirclePlus } from "lucide-react";
import type { ComponentProps } from "react";
import { useComposer } from "../../providers/contexts/ComposerContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { UnreadDot } from "./UnreadDot.tsx";
import { type NavigationEntry, useNavigationEntries } from "./useNavigationEntries.ts";
import "./BottomNavigationBar.css";

export function BottomNavigationBar() {
  // Looked up by name because the bar has its own order, with search before messages, while the
  // hook returns the sidebar's order.
  const entries = new Map(useNavigationEntries().map((entry) => [entry.name, entry]));
  return (
    <div className="bottom-bar">
      <nav className="bottom-bar-row">
        <PageButton entry={entries.get("home")} />
        <PageButton entry={entries.get("search")} />
        <PostButton />
        <PageButton entry={entries.get("dms")} />
        <PageButton entry={entries.get("notifications")} />
      </nav>
    </div>
  );
}

export function BottomNavigationButton({
  active = false,
  ...props
}: ComponentProps<"button"> & { active?: boolean }) {
  // The caller's props come last and win: a className passed in replaces the default instead of
  // adding to it.
  return (
    <button
      type="button"
      className="bottom-bar-button"
      aria-current={active ? "page" : undefined}
      {...props}
    />
  );
}

function PageButton({ entry }: { entry: NavigationEntry | undefined }) {
  const t = useMessages();
  // Map.get gives undefined for a name the hook didn't return; that button is then left out.
  if (!entry) return null;
  const { title, Icon, isActive, hasDot = false, open } = entry;
  return (
    <BottomNavigationButton aria-label={t(title)} active={isActive} onClick={open}>
      <UnreadDot isShown={hasDot}>
        <Icon aria-hidden />
      </UnreadDot>
    </BottomNavigationButton>
  );
}

function PostButton() {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const { openPostEditor } = useComposer();
  // Repeats the base class because its className replaces the default one.
  return (
    <BottomNavigationButton
      className="bottom-bar-button bottom-bar-post"
      aria-label={t("New post")}
      onClick={() => checkLogin(() => openPostEditor?.({}))}
    >
      <CirclePlus aria-hidden />
    </BottomNavigationButton>
  );
}
