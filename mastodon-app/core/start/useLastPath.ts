import { useEffect, useRef } from "preact/hooks";
import { navigate, useLocation } from "../kit/links/router.tsx";
import { store } from "../storage/store.ts";
import { isRecord } from "../util/isRecord.ts";
import { isPrimaryOnly } from "./routes.tsx";

const KEY = "pwaLastPath";
const LONGEST_AGE_MS = 3_600_000;
/** Whoever meets a frozen page ends the app before that. */
const PROOF_MS = 5000;

const isStandalone =
  matchMedia("(display-mode: standalone)").matches ||
  ("standalone" in navigator && navigator.standalone === true);

/** An installed app opens within the hour where it was left. */
export function useLastPath(isReady: boolean): void {
  const { pathname, search } = useLocation();
  const isFollowing = useRef(false);
  const restored = useRef<string>();

  useEffect(() => {
    if (!isReady || !isStandalone || pathname !== "/") return;
    const last = store.local.getJSON(KEY, isRecord);
    store.local.del(KEY);
    isFollowing.current = true;
    if (!last || typeof last.path !== "string") return;
    if (Date.now() - Number(last.lastAccessed) >= LONGEST_AGE_MS) return;
    const { path } = last;
    restored.current = path;
    const timer = setTimeout(() => navigate(path), 300);
    return () => clearTimeout(timer);
  }, [isReady]);

  useEffect(() => {
    if (!isFollowing.current) return;
    const path = pathname + search;
    const note = () => {
      if (isPrimaryOnly(pathname)) store.local.del(KEY);
      else store.local.setJSON(KEY, { path, lastAccessed: Date.now() });
    };
    // One that has frozen the app again isn't opened at the next start. It doesn't notice, either, that its user leaves.
    const isRestored = path === restored.current;
    const timer = setTimeout(note, isRestored ? PROOF_MS : 0);
    if (isRestored) document.addEventListener("visibilitychange", note);
    return () => {
      clearTimeout(timer);
      document.removeEventListener("visibilitychange", note);
    };
  }, [pathname, search]);
}
