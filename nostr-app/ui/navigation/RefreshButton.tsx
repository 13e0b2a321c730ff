/*
 * A refresh button that locks itself on each press, on top of the lock while its list loads.
 */
import { RefreshCw } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../controls/Button.tsx";
import "./RefreshButton.css";

/**
 * The shortest lock after a press, even if loading ends sooner.
 */
const LOCKED_MS = 500;

/** Its icon turns while the list loads, and for a moment after each press. */
export function RefreshButton({ onClick, loading = false }: { onClick: () => void; loading?: boolean }) {
  const t = useMessages();
  const [isLocked, setIsLocked] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Without this the timer would outlive the button.
  useEffect(() => () => clearTimeout(timer.current), []);

  function handleClick() {
    setIsLocked(true);
    // No second timer can start meanwhile, because the locked button takes no clicks.
    timer.current = setTimeout(() => setIsLocked(false), LOCKED_MS);
    onClick();
  }
  return (
    <Button
      variant="ghost"
      size="titlebar-icon"
      className="refresh-button"
      aria-label={t("Refresh")}
      disabled={isLocked || loading}
      onClick={handleClick}
    >
      <RefreshCw aria-hidden />
    </Button>
  );
}
