/** Slow devices, and some web views, read the file only long after the press. */
const KEPT_FOR_MS = 60_000;

/** Has the browser save what lies at an address. */
export function saveAs(address: string, name: string): void {
  const link = Object.assign(document.createElement("a"), { href: address, download: name });
  document.body.append(link);
  link.click();
  link.remove();
}

/** Saves a text as a file of that name. */
export function downloadTextFile(name: string, text: string, type = "text/plain"): void {
  const address = URL.createObjectURL(new Blob([text], { type }));
  saveAs(address, name);
  setTimeout(() => URL.revokeObjectURL(address), KEPT_FOR_MS);
}
