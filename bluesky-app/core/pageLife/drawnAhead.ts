/**
 * Runs `work` once somebody looks at the page. Chromium draws pages that are about to be asked for, in the address bar for
 * instance. Until it shows one it answers each question by itself, with "no", and what the page has put into the session
 * storage is gone then.
 */
export function onceShown(work: () => void): void {
  if (Object(globalThis.document).prerendering)
    document.addEventListener("prerenderingchange", work, { once: true });
  else work();
}
