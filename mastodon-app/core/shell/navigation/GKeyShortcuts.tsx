import { useRef } from "preact/hooks";
import { useHotkeys } from "react-hotkeys-hook";
import { navigate } from "../../kit/links/router.tsx";
import { isSheetOpen } from "../../kit/sheets/sheetStack.ts";
import { states } from "../../state/states.ts";
import { getCurrentAccount } from "../../storage/accounts.ts";

const SECOND_KEY_MS = 1000;

/** "g" and a letter lead to a page. */
export function GKeyShortcuts() {
  const pressedAt = useRef(Number.NEGATIVE_INFINITY);

  const go: Record<string, () => void> = {
    h: () => navigate("/"),
    n: () => navigate("/notifications"),
    s: () => {
      states.showSettings = true;
    },
    p: () => {
      const account = getCurrentAccount();
      if (account) navigate(`/${account.instanceURL}/a/${account.info.id}`);
    },
    b: () => navigate("/b"),
  };

  useHotkeys("*", ({ key, metaKey, ctrlKey, altKey }) => {
    if (metaKey || ctrlKey || altKey || isSheetOpen()) return;
    const isSecond = performance.now() - pressedAt.current < SECOND_KEY_MS;
    const letter = key.toLowerCase();
    pressedAt.current = letter === "g" && !isSecond ? performance.now() : Number.NEGATIVE_INFINITY;
    if (isSecond && Object.hasOwn(go, letter)) go[letter]?.();
  });
  return null;
}
