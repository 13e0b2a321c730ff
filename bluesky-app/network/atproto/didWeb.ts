/** A `did:web` names its host. By the protocol's development convention the loopback host speaks plain HTTP. */
export function getDidWebOrigin(did: string): string {
  const host = did.split(":")[2] ?? "";
  return /^localhost(%3A\d+)?$/i.test(host) ? `http://${decodeURIComponent(host)}` : `https://${host}`;
}
