/**
 * The address of the main page, or of another file of the client. The composer's window lies in a folder of its own, from
 * where the address bar leads elsewhere; the manifest lies beside the main page for both.
 */
export function getClientAddress(path = "./"): URL {
  const manifest = document.querySelector<HTMLLinkElement>("link[rel=manifest]");
  return new URL(path, manifest?.href ?? document.baseURI);
}
