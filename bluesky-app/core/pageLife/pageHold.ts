/** Whether the browser would ask before leaving, as over a post that is being written. */
export function isPageHeld(): boolean {
  return !window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
}
