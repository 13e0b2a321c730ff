/**
 * For a start that lacks one of its scripts: only a new page asks for that again. It is loaded at once, unless this page
 * was loaded anew already, and whenever the network is back; never while the server can't be reached.
 */
export function recoverStart(reload = () => window.location.reload()): void {
  const retry = async () => {
    const answer = await fetch("/version.json", { cache: "no-store" }).catch(() => null);
    if (answer?.ok) reload();
  };
  const [navigation] = performance.getEntriesByType("navigation");
  if (!(navigation instanceof PerformanceNavigationTiming && navigation.type === "reload")) void retry();
  window.addEventListener("online", retry);
}
