/** Ids of things outside the network begin with their kind. */
const PREFIXES: readonly [prefix: string, kind: string][] = [
  ["http", "web"],
  ["isbn:", "isbn"],
  ["isan:", "isan"],
  ["doi:", "doi"],
  ["#", "#"],
  ["podcast:guid:", "podcast:guid"],
  ["podcast:item:guid:", "podcast:item:guid"],
  ["podcast:publisher:guid:", "podcast:publisher:guid"],
];

/** Transactions and addresses of a chain, which may name its network in between. */
const CHAIN_ID = /^([a-zA-Z]+):(?:[^:]+:)?(?:(tx):[0-9a-fA-F]+|(address):[0-9a-zA-Z]+)$/;

/** The kind of an external id, as `k` tags name it. */
export function getExternalContentKind(id: string): string | undefined {
  const [, kind] = PREFIXES.find(([prefix]) => id.startsWith(prefix)) ?? [];
  if (kind) return kind;
  const [, chain, transaction, address] = CHAIN_ID.exec(id) ?? [];
  return chain && `${chain.toLowerCase()}:${transaction ?? address}`;
}
