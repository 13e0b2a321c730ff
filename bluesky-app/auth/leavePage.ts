/** Sends the browser elsewhere. Never completes, so that nothing of the page that is being left goes on. */
export function leaveTo(url: string): Promise<never> {
  window.location.href = url;
  return new Promise(() => {});
}

export function reloadPage(): Promise<never> {
  window.location.reload();
  return new Promise(() => {});
}
